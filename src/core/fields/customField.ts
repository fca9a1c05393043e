import {
  AtSign,
  Banknote,
  CalendarDays,
  Hash,
  Link2,
  ListChecks,
  type LucideIcon,
  Phone,
  SquareCheck,
  Tags,
  Type,
} from 'lucide-react'

export const fieldLooks = {
  text: { label: 'Text', icon: Type, color: 'text-blue-500' },
  number: { label: 'Number', icon: Hash, color: 'text-emerald-500' },
  currency: { label: 'Amount', icon: Banknote, color: 'text-green-600' },
  url: { label: 'URL', icon: Link2, color: 'text-cyan-500' },
  email: { label: 'E-mail', icon: AtSign, color: 'text-sky-500' },
  phone: { label: 'Phone', icon: Phone, color: 'text-teal-500' },
  date: { label: 'Date', icon: CalendarDays, color: 'text-amber-500' },
  checkbox: { label: 'Checkbox', icon: SquareCheck, color: 'text-violet-500' },
  select: { label: 'Select', icon: Tags, color: 'text-pink-500' },
  multi_select: { label: 'Several of a list', icon: ListChecks, color: 'text-fuchsia-500' },
} satisfies Record<string, { label: string; icon: LucideIcon; color: string }>

export type FieldType = keyof typeof fieldLooks

/** A field that people add to an app's records. */
export interface CustomField {
  id: string
  name: string
  type: FieldType
  /** What can be chosen, in its order. */
  options: readonly string[]
  isRequired: boolean
  placeholder?: string
}

export const readFieldType = (stored: string): FieldType =>
  Object.hasOwn(fieldLooks, stored) ? (stored as FieldType) : 'text'

export const hasOptions = (type: FieldType) => type === 'select' || type === 'multi_select'

/** A number, a text, a day as "2027-03-31", yes or no, or several texts. */
export type FieldValue = string | number | boolean | string[] | null
