import {
  AlignLeft,
  AtSign,
  BadgeCheck,
  Building2,
  Calendar,
  CheckSquare,
  ChevronDown,
  PenTool,
  TextCursorInput,
  Type,
  User,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import { type FieldType, fieldTypes } from '#lib/signing/fieldTypes.ts'

const icons: Record<string, Icon> = {
  AlignLeft,
  AtSign,
  BadgeCheck,
  Building2,
  Calendar,
  CheckSquare,
  ChevronDown,
  PenTool,
  TextCursorInput,
  Type,
  User,
}

export const fieldIcon = (name: string): Icon => icons[name] ?? PenTool

type Range = readonly [usual: number, min: number, max: number]

/** What the editor knows of a kind of field. Sizes are in stored units. */
export interface FieldTypeEntry {
  type: FieldType
  label: string
  description: string
  /** One of the names that `fieldIcon` knows. */
  icon: string
  category: string
  sortOrder: number
  defaultWidth: number
  defaultHeight: number
  minWidth: number
  maxWidth: number
  minHeight: number
  maxHeight: number
  requiredByDefault: boolean
  interaction: { defaultPlaceholder: string }
  style: { fontSize: number; fontFamily: string }
}

const style = { fontSize: 12, fontFamily: 'Inter, system-ui, sans-serif' }
const line: Range = [24, 14, 60]

const entry = (
  type: FieldType,
  sortOrder: number,
  category: string,
  icon: string,
  description: string,
  [defaultWidth, minWidth, maxWidth]: Range,
  [defaultHeight, minHeight, maxHeight]: Range,
  { requiredByDefault = true, placeholder = '' } = {},
): FieldTypeEntry => ({
  type,
  label: fieldTypes[type],
  description,
  icon,
  category,
  sortOrder,
  defaultWidth,
  defaultHeight,
  minWidth,
  maxWidth,
  minHeight,
  maxHeight,
  requiredByDefault,
  interaction: { defaultPlaceholder: placeholder },
  style,
})

/** The kinds of field that can be placed. */
export const FIELD_TYPE_CATALOGUE: Readonly<Record<FieldType, FieldTypeEntry>> = {
  signature: entry(
    'signature',
    1,
    'Signing',
    'PenTool',
    'Signed by hand: drawn, typed or a picture.',
    [200, 80, 420],
    [50, 24, 160],
  ),
  initials: entry(
    'initials',
    2,
    'Signing',
    'BadgeCheck',
    'Initials, as on every page of a long contract.',
    [80, 36, 200],
    [36, 20, 100],
  ),
  date_signed: entry(
    'date_signed',
    3,
    'Signing',
    'Calendar',
    'The day of signing. It fills itself.',
    [110, 60, 240],
    line,
  ),
  text: entry('text', 4, 'Details', 'TextCursorInput', 'One line of text.', [180, 40, 540], line),
  checkbox: entry(
    'checkbox',
    5,
    'Details',
    'CheckSquare',
    'A box to tick.',
    [18, 12, 48],
    [18, 12, 48],
    { requiredByDefault: false },
  ),
  textarea: entry(
    'textarea',
    6,
    'Details',
    'AlignLeft',
    'Several lines of text.',
    [260, 80, 560],
    [72, 30, 400],
    { requiredByDefault: false },
  ),
  dropdown: entry(
    'dropdown',
    7,
    'Details',
    'ChevronDown',
    'One of the choices that you give.',
    [160, 60, 400],
    line,
    { placeholder: 'Choose…' },
  ),
  name: entry('name', 8, 'Signer', 'User', 'The signer’s full name.', [180, 60, 420], line),
  email: entry('email', 9, 'Signer', 'AtSign', 'The signer’s address.', [200, 60, 420], line),
  company: entry('company', 10, 'Signer', 'Building2', 'For whom they sign.', [180, 60, 420], line),
  title: entry('title', 11, 'Signer', 'Type', 'Their job title.', [160, 60, 420], line),
}

/** Those that stand in the toolbox at once; the others are a press away. */
export const essentialTypes: readonly string[] = [
  'signature',
  'initials',
  'date_signed',
  'text',
  'checkbox',
]

export const isFieldType = (type: unknown): type is FieldType =>
  typeof type === 'string' && Object.hasOwn(FIELD_TYPE_CATALOGUE, type)

/** An older or foreign kind is edited like a line of text. */
export const catalogueEntry = (type: string): FieldTypeEntry =>
  FIELD_TYPE_CATALOGUE[isFieldType(type) ? type : 'text']

/** Groups in the order of their first entry. */
export function groupFieldTypesByCategory(
  entries: readonly FieldTypeEntry[] = Object.values(FIELD_TYPE_CATALOGUE),
): Map<string, FieldTypeEntry[]> {
  return Map.groupBy(
    entries.toSorted((a, b) => a.sortOrder - b.sortOrder),
    ({ category }) => category,
  )
}
