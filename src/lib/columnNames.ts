const fields = new Map<string, string>()

/** A column as the page names it: "check_size" is "checkSize". Kept, since thousands of rows ask for the same few names. */
export function fieldOfColumn(column: string): string {
  let field = fields.get(column)
  if (field === undefined) {
    field = column.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())
    fields.set(column, field)
  }
  return field
}

export const columnOfField = (field: string): string =>
  field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
