import type { Json } from '#core/data/client.ts'
import {
  isObject,
  readBoolean,
  readFilled,
  readList,
  readNumber,
  readObject,
  readOneOf,
  readText,
} from '#lib/read.ts'
import { type EditorField, toFieldColumns } from '../editor/editorFields.ts'
import type { NewField } from '../records/createAgreement.ts'
import type { SigningTemplate } from '../records/templates.ts'

export const TEMPLATE_CATEGORIES = [
  { value: 'all', label: 'All Categories' },
  { value: 'legal', label: 'Legal', emoji: '⚖️' },
  { value: 'hr', label: 'HR', emoji: '👥' },
  { value: 'procurement', label: 'Procurement', emoji: '📦' },
  { value: 'governance', label: 'Governance', emoji: '🏛️' },
  { value: 'sales', label: 'Sales', emoji: '💼' },
  { value: 'finance', label: 'Finance', emoji: '💰' },
  { value: 'custom', label: 'Custom', emoji: '✏️' },
] as const

/** Those that a template can be in, each with its sign. */
export const categoryOptions = TEMPLATE_CATEGORIES.flatMap((category) =>
  'emoji' in category
    ? [{ value: category.value as string, label: `${category.emoji} ${category.label}` }]
    : [],
)

const variableTypes = [
  'text',
  'date',
  'number',
  'dropdown',
  'checkbox',
  'computed',
  'email',
  'currency',
] as const
export type VariableType = (typeof variableTypes)[number]

/** What a value is about; the form asks for them in this order. */
export const VARIABLE_GROUPS = [
  { value: 'parties', label: '👥 Parties' },
  { value: 'dates', label: '📅 Dates' },
  { value: 'financial', label: '💰 Financial' },
  { value: 'custom', label: '⚙️ Custom' },
  { value: 'legal', label: '⚖️ Legal' },
  { value: 'metadata', label: '🔧 Metadata' },
] as const
type VariableGroup = (typeof VARIABLE_GROUPS)[number]['value']
const groupKeys = VARIABLE_GROUPS.map(({ value }) => value)

/** Something that is asked for whenever an agreement is made from the template. */
export interface TemplateVariable {
  id: string
  /** The key of its value. */
  name: string
  label: string
  type: VariableType
  group: VariableGroup
  required: boolean
  defaultValue?: string
  /** Of a drop-down. */
  options?: string[]
  placeholder?: string
  /** A hint that is shown under the input. */
  validation?: string
  visibilityRule?: { dependsOn: string; operator: string; value: string }
}

/** By the variable's name. */
export type VariableValues = Readonly<Record<string, string>>

export function isVariableVisible(
  { visibilityRule: rule }: Pick<TemplateVariable, 'visibilityRule'>,
  values: VariableValues,
): boolean {
  if (!rule) return true
  const value = values[rule.dependsOn] ?? ''
  if (rule.operator === 'equals') return value === rule.value
  if (rule.operator === 'not_equals') return value !== rule.value
  return rule.operator !== 'is_filled' || value !== ''
}

export const readVariables = (stored: unknown): TemplateVariable[] =>
  readList(stored)
    .filter(isObject)
    .map((entry, i) => {
      const label = readFilled(entry.label) ?? readFilled(entry.name) ?? `Value ${i + 1}`
      const rule = readObject(entry.visibilityRule)
      const options = readList(entry.options).map(String)
      return {
        id: readFilled(entry.id) ?? String(i),
        name: readFilled(entry.name) ?? label,
        label,
        type: readOneOf(entry.type, variableTypes, 'text'),
        group: readOneOf(entry.group, groupKeys, 'custom'),
        required: readBoolean(entry.required, false),
        defaultValue: readFilled(entry.defaultValue),
        options,
        placeholder: readFilled(entry.placeholder),
        validation: readFilled(entry.validation),
        visibilityRule: readFilled(rule.dependsOn)
          ? {
              dependsOn: readText(rule.dependsOn, ''),
              operator: readText(rule.operator, ''),
              value: readText(rule.value, ''),
            }
          : undefined,
      }
    })

/** The names of a template's signers. */
export const signerRolesOf = ({ signer_roles }: Pick<SigningTemplate, 'signer_roles'>): string[] =>
  readList(signer_roles).map((role, i) => readFilled(role) ?? `Signer ${i + 1}`)

interface FieldSetting {
  field: NewField
  /** The place of its signer's role in the list. */
  signerIndex: number
}

const position = (entry: Record<string, unknown>, key: 'x' | 'y', missing: number) =>
  readNumber(entry[key], readNumber(entry[`position_${key}`], missing))

/** A template's fields, with what holds where a setting leaves something out. */
export const readFieldSettings = (config: unknown, missingPlace = 100): FieldSetting[] =>
  readList(config)
    .filter(isObject)
    .map((entry) => ({
      signerIndex: readNumber(entry.signer_index, 0),
      field: {
        field_type: readFilled(entry.field_type) ?? readFilled(entry.type) ?? 'text',
        page_number: readNumber(entry.page_number, 1),
        x: position(entry, 'x', missingPlace),
        y: position(entry, 'y', missingPlace),
        width: readNumber(entry.width, 200),
        height: readNumber(entry.height, 40),
        required: readBoolean(entry.required, true),
        label: readFilled(entry.label) ?? null,
        placeholder: readFilled(entry.placeholder) ?? null,
        default_value: readFilled(entry.default_value) ?? null,
        is_open: readBoolean(entry.is_open, false),
        options: readList(entry.options).map(String),
        font_size: readNumber(entry.font_size, 12),
        font_family: readFilled(entry.font_family) ?? null,
      },
    }))

/** Placed fields as a template keeps them; `signerIds` in the order of its roles. */
export const toFieldSettings = (
  fields: readonly EditorField[],
  signerIds: readonly string[],
): Json[] =>
  fields.map((field) => ({
    ...toFieldColumns(field),
    // A place that no role has: the field belongs to nobody.
    signer_index: field.signerId === null ? -1 : signerIds.indexOf(field.signerId),
  }))
