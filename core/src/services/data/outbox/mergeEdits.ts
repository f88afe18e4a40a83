/** The names of the fields that have another value since `before`. */
export function editedFields<Fields extends object>(before: Fields, now: Partial<Fields>): (keyof Fields & string)[] {
  const fields = Object.keys(now) as (keyof Fields & string)[];
  return fields.filter((field) => {
    return now[field] !== undefined && JSON.stringify(before[field]) !== JSON.stringify(now[field]);
  });
}

/** `current` with the edited fields of `changed`, or with all of them when it isn't known which were edited. */
export function mergeEdits<Fields extends object>(current: Fields, changed: Fields, edited?: string[]): Fields {
  if (!edited) return changed;
  return { ...current, ...Object.fromEntries(Object.entries(changed).filter(([field]) => edited.includes(field))) };
}
