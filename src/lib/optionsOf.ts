/** What people can choose, from what each stored word looks like. */
export const optionsOf = <Key extends string>(looks: Readonly<Record<Key, { label: string }>>) =>
  (Object.entries(looks) as [Key, { label: string }][]).map(([value, { label }]) => ({
    value,
    label,
  }))
