export type AnalyticsType = { readonly name: string };

const types = new Map<string, AnalyticsType>();

/** The fixed vocabulary of events: a name is registered once, and only the registered object counts as its type. */
export const analyticsRegistry = {
  register(type: AnalyticsType): AnalyticsType {
    if (types.has(type.name)) throw new Error(`AnalyticsType '${type.name}' already registered`);
    types.set(type.name, type);
    return type;
  },
  has: (type: AnalyticsType): boolean => types.get(type.name) === type,
  get: (name: string): AnalyticsType | undefined => types.get(name),
  list: (): AnalyticsType[] => [...types.values()],
};

export function reg(name: string): AnalyticsType {
  return analyticsRegistry.register({ name });
}
