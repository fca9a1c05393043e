import { numberLocales, readNotation } from '#lib/notation.ts'
import { isObject, readFilled, readList, readOneOf } from '#lib/read.ts'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { businessVariables } from './businessVariables.ts'
import { type TemplateContextValidation, validateTemplateContext } from './checkValues.ts'
import { type FormatOptions, isYes } from './formatValue.ts'
import { type ResolveOptions, resolveVariableNodes, type Values } from './resolveVariables.ts'
import { type TemplateVariable, type VariableRegistry, variableKinds } from './variable.ts'
import { registryWith } from './variables.ts'

/** How numbers, days and amounts are written in a document. */
export type Formats = Pick<FormatOptions, 'locale' | 'language' | 'currencyCode' | 'dateFormat'>

/** As a workspace writes them; amounts in the currency given, and months in the language of the text. */
export function formatsOf(notation: unknown, currencyCode = 'USD', language = 'en'): Formats {
  const { number_format, date_format } = readNotation(notation)
  return { locale: numberLocales[number_format], language, dateFormat: date_format, currencyCode }
}

/** Stored fields beside those that the product knows. Later ones of the same key replace earlier ones. */
export const readRegistry = (stored: unknown): VariableRegistry =>
  registryWith([
    ...businessVariables,
    ...readList(stored).flatMap((row): TemplateVariable[] => {
      const key = isObject(row) && readFilled(row.key)
      if (!key || !isObject(row)) return []
      const { description, validation, enum_options: options, default_value: usual } = row
      const variable_type = readOneOf(row.variable_type, variableKinds, 'string')
      return [
        {
          key,
          label: readFilled(row.label) ?? key,
          variable_type,
          category: readFilled(row.category) ?? 'Own',
          ...(readFilled(description) && { description: String(description) }),
          ...(isObject(validation) && { validation }),
          ...(usual !== null &&
            usual !== undefined && {
              default_value: variable_type === 'boolean' ? isYes(usual) : (usual as string),
            }),
          ...(Array.isArray(options) && {
            enum_options: options.filter(isObject).map(({ value, label }) => ({
              value: String(value ?? ''),
              label: String(label ?? value ?? ''),
            })),
          }),
        },
      ]
    }),
  ])

/** A text for its readers: a section without a title has a heading all the same, which only the editor needs. */
export const withoutEmptyHeadings = (text: RichNode): RichDocument => ({
  type: 'doc',
  content: (text.content ?? []).filter(
    ({ type, content }) => type !== 'heading' || Boolean(content?.length),
  ),
})

/** The text of a document, as it is compared, searched and sent to a model. */
export const resolveTemplateText = (
  body: RichDocument,
  registry: VariableRegistry,
  values: Values,
  options?: ResolveOptions,
): string => docText(resolveVariableNodes(body, registry, values, options)).text

interface Filled {
  check: TemplateContextValidation
  document: RichDocument
  text: string
}

/** A template with its fields filled in, and what is wrong with the values. */
export function fillTemplate(
  body: RichDocument,
  registry: VariableRegistry,
  values: Values,
  formats: Formats,
): Filled {
  const document = withoutEmptyHeadings(resolveVariableNodes(body, registry, values, formats))
  return {
    check: validateTemplateContext(body, registry, values),
    document,
    text: docText(document).text,
  }
}

/** "NDA with {{counterparty_name}}" for one document. */
export const fillTitle = (
  title: string,
  registry: VariableRegistry,
  values: Values,
  formats: Formats,
): string =>
  (resolveVariableNodes({ type: 'text', text: title }, registry, values, formats).text ?? '')
    .replace(/\s+/g, ' ')
    .trim()
