/**
 * Splits typed or pasted lines at their commas. Quotes keep commas and line breaks together, wherever in a field
 * they begin; every field is trimmed, and lines without any text are left out.
 */
export function splitCsvRows(text: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let field = ''
  let isQuoted = false
  const endField = () => {
    row.push(field.trim())
    field = ''
  }
  const endRow = () => {
    endField()
    if (row.some(Boolean)) rows.push(row)
    row = []
  }
  for (let i = 0; i < text.length; i++) {
    const character = text[i]!
    if (isQuoted) {
      if (character !== '"') field += character
      else if (text[i + 1] === '"') {
        field += '"'
        i++
      } else isQuoted = false
    } else if (character === '"') isQuoted = true
    else if (character === ',') endField()
    else if (character === '\n') endRow()
    else if (character === '\r' && text[i + 1] === '\n') {
      endRow()
      i++
    } else field += character
  }
  endRow()
  return rows
}
