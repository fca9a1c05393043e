import { saveFile } from './saveFile.ts'

/** Hands a text to the user as a file. */
export function saveTextFile(name: string, text: string, type = 'text/csv;charset=utf-8'): void {
  saveFile(name, new Blob([text], { type }))
}

/** The same for a table with people's names: spreadsheets read more than plain letters only behind this mark. */
export const saveTableFile = (name: string, csv: string): void => saveTextFile(name, `\uFEFF${csv}`)
