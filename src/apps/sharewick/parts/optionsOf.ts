/** The choices of a `Select`: each stored value with what it is called. */
export const optionsOf = <Value extends string>(words: Record<Value, string | { label: string }>) =>
  (Object.entries(words) as [Value, string | { label: string }][]).map(([value, word]) => ({
    value,
    label: typeof word === 'string' ? word : word.label,
  }))
