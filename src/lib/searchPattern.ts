/** A text as it stands, for `ilike`, where some signs would stand for others. */
export const exactly = (text: string): string => text.replace(/[\\%_]/g, '\\$&')

/** Whatever holds the text. */
export const containing = (text: string): string => `%${exactly(text)}%`

/** The same inside a group of conditions, where no sign in it can end the pattern or add a condition. */
export const containingInGroup = (text: string): string =>
  `"${containing(text).replace(/["\\]/g, '\\$&')}"`
