/**
 * Puts values in place of every `{{variable}}`; one that nobody knows stays as written. One that is empty takes the
 * word before it along, so that nobody reads "Please sign it until .".
 */
export const fillVariables = (template: string, values: Record<string, string>): string =>
  template.replace(
    /([^\S\n]*[^\s{}]+[^\S\n]+)?\{\{\s*(\w+)\s*\}\}/g,
    (written, before: string | undefined, name: string) => {
      const value = values[name]
      return value === undefined ? written : value && (before ?? '') + value
    },
  )
