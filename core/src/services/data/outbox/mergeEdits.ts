/** The names of the fields that have another value since `before`. */
export function editedFields<Fields extends object>(before: Fields, now: Partial<Fields>): (keyof Fields & string)[] {
  const fields = Object.keys(now) as (keyof Fields & string)[];
  return fields.filter((field) => {
    return now[field] !== undefined && JSON.stringify(before[field]) !== JSON.stringify(now[field]);
  });
}

/**
 * `current` with the edited fields of `changed`. When it isn't known which fields were edited, all of `changed` counts.
 */
export function mergeEdits<Fields extends object>(current: Fields, changed: Fields, edited?: string[]): Fields {
  if (!edited) return changed;
  return { ...current, ...Object.fromEntries(Object.entries(changed).filter(([field]) => edited.includes(field))) };
}
