/**
 * An object that looks its target up at every member read, so that it can be handed out
 * while modules load and works as soon as the target is registered.
 */
export function lazyProxy<T extends object>(resolveTarget: () => T): T {
  return new Proxy({} as T, {
    get(_empty, member) {
      const target = resolveTarget();
      const value: unknown = Reflect.get(target, member, target);
      return typeof value === "function" ? value.bind(target) : value;
    },
  });
}
