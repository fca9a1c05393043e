/** What the names in a prepared text stand for. The database fills the replies of macros and rules alike. */
export interface TemplateFields {
  customer: string
  ticket: string
  agent: string
}

export const templateHelp = 'You can write {{customer}}, {{ticket}} and {{agent}}.'

export const fillTemplate = (text: string, fields: Partial<TemplateFields>): string =>
  text.replace(/\{\{(customer|ticket|agent)\}\}/g, (written, name: keyof TemplateFields) =>
    fields[name] === undefined ? written : fields[name],
  )
