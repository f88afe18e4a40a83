import { type ComponentType, createElement, lazy, useState } from "react";

export type LazyComponent<Props> = ComponentType<Props> & {
  /** Reads the module before anybody sees the component. Never fails: that shows when the component is drawn. */
  loadAhead: () => Promise<void>;
  isLoaded: () => boolean;
};

interface Source<Props> {
  later: ComponentType<Props>;
  loaded?: ComponentType<Props>;
}

/** A component by its name and its module: the module is read when the component is first drawn, at the latest. */
export function lazyComponent<Name extends string, Props extends object>(
  name: Name,
  load: () => Promise<Record<NoInfer<Name>, ComponentType<Props>>>,
): LazyComponent<Props> {
  const read = async () => {
    const component = (await load())[name];
    source.loaded = component;
    return { default: component };
  };
  const source: Source<Props> = { later: lazy(read) as unknown as ComponentType<Props> };
  const draw = (props: Props) => createElement(FromSource<Props>, { source, props });
  return Object.assign(draw, {
    loadAhead: () =>
      read().then(
        () => {},
        () => {},
      ),
    isLoaded: () => source.loaded !== undefined,
  });
}

/** What is loaded is drawn at once: React shows the substitute of a lazy component for 300 ms, even if its module is there. */
function FromSource<Props extends object>({ source, props }: { source: Source<Props>; props: Props }) {
  const [Current] = useState(() => source.loaded ?? source.later);
  return createElement(Current, props);
}
