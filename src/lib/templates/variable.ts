import type { RichNode } from '#lib/richText/document.ts'

export const variableKinds = [
  'string',
  'text',
  'address',
  'email',
  'url',
  'number',
  'currency',
  'percent',
  'date',
  'boolean',
  'enum',
  'duration',
  'party',
] as const
export type VariableKind = (typeof variableKinds)[number]

/** What a value has to be like. */
export interface VariableRules {
  required?: boolean
  min?: number
  max?: number
  minLength?: number
  maxLength?: number
  /** A regular expression that matches somewhere in the text. */
  pattern?: string
}

/** A field that texts fill in. */
export interface TemplateVariable {
  key: string
  label: string
  description?: string
  variable_type: VariableKind
  validation?: VariableRules
  default_value?: FieldValue
  enum_options?: { value: string; label: string }[]
  /** The heading under which the form and the field menu list it. */
  category?: string
  /** Prices per share, which lose money when they are rounded to cents. */
  isExact?: boolean
}

export type FieldValue = string | number | boolean | null

/** A field's key as people type it: "{{start_date}}", "{{Straße}}" or "{{Name des Mitarbeiters}}". */
export const keyPattern = String.raw`[\p{L}\d_-](?:[\p{L}\p{M}\d_ -]{0,78}[\p{L}\p{M}\d_-])?`

/** What is filled into a document, by the key of its field. Days are written yyyy-mm-dd. */
export type FieldValues = Record<string, FieldValue | undefined>

/** A switch that nobody has touched says no, where a blank field says nothing. */
export const untouched = (fields: readonly TemplateVariable[]): FieldValues =>
  Object.fromEntries(
    fields.flatMap(({ key, variable_type, default_value = null }) =>
      variable_type === 'boolean' && default_value === null ? [[key, false]] : [],
    ),
  )

/** Fields by their key. */
export type VariableRegistry = Record<string, TemplateVariable | undefined>

/** The stored type of a field in a text. */
export const variableType = 'patternly_variable'

/** Texts that came from elsewhere may call it by its other name. */
export const isVariable = ({ type }: RichNode): boolean =>
  type === variableType || type === 'patternlyVariable'
