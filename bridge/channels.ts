import type { CorvaneBridge } from "./CorvaneBridge.ts";

/** The channels on which the page asks, named after the operation that does: `covers.save` uses `covers:save`. */
export type RequestChannel = {
  [Group in keyof CorvaneBridge]: `${Group}:${Exclude<Verbs<Group>, `on${string}`>}`;
}[keyof CorvaneBridge];

/** The page's own `txBegin` takes nothing: the bridge adds the token of the document that asks. */
export type RequestArgs<Channel extends RequestChannel> = Channel extends "sqlite:txBegin"
  ? [loadToken: number]
  : Parameters<Operation<Channel>>;

export type RequestResult<Channel extends RequestChannel> = Awaited<ReturnType<Operation<Channel>>>;

/** The messages that the page sends without waiting for an answer, with their arguments. */
export interface Messages {
  "sqlite:newLoad": [loadToken: number];
  "sqlite:endLoad": [loadToken: number];
}

/**
 * The channels on which the page is told something. They are named after the operation that listens:
 * `updater.onProgress` hears `updater:progress`.
 */
export type EventChannel = {
  [Group in keyof CorvaneBridge]: `${Group}:${Heard<Verbs<Group>>}`;
}[keyof CorvaneBridge];

export type EventPayload<Event extends EventChannel> = Event extends `${infer Group}:${infer Name}`
  ? Operation<`${Group}:on${Capitalize<Name>}`> extends (callback: (payload: infer Payload) => void) => unknown
    ? Payload
    : never
  : never;

type Verbs<Group extends keyof CorvaneBridge> = keyof CorvaneBridge[Group] & string;

type Heard<Verb> = Verb extends `on${infer Name}` ? Uncapitalize<Name> : never;

type Operation<Path extends string> = Path extends `${infer Group extends keyof CorvaneBridge}:${infer Verb}`
  ? Verb extends keyof CorvaneBridge[Group]
    ? Extract<CorvaneBridge[Group][Verb], AnyFunction>
    : never
  : never;

// biome-ignore lint/suspicious/noExplicitAny: the one type that every function extends.
type AnyFunction = (...args: any[]) => unknown;
