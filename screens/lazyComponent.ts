import { type ComponentType, type LazyExoticComponent, lazy } from "react";

/** A component by its name and its module: the module is read when the component is first drawn. */
export function lazyComponent<Name extends string, Props>(
  name: Name,
  load: () => Promise<Record<NoInfer<Name>, ComponentType<Props>>>,
): LazyExoticComponent<ComponentType<Props>> {
  return lazy(async () => ({ default: (await load())[name] }));
}
