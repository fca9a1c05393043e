import { type LucideIcon, PenLine, TextCursorInput, UserRound } from 'lucide-react'
import { formFieldIcon } from '#core/richText/signing/FormFieldTooltip.tsx'
import { type FieldType, fieldTypeLabel, isSignedByHand } from '#lib/signing/fieldTypes.ts'

export interface SigningField {
  type: FieldType
  label: string
  description: string
  icon: LucideIcon
}

export interface FieldCategory {
  title: string
  icon: LucideIcon
  fields: SigningField[]
}

const field = (type: FieldType, description: string): SigningField => ({
  type,
  label: fieldTypeLabel(type),
  description,
  icon: formFieldIcon(type),
})

export const fieldCategories: readonly FieldCategory[] = [
  {
    title: 'Sign',
    icon: PenLine,
    fields: [
      field('signature', 'Drawn or typed'),
      field('initials', 'For each page'),
      field('date_signed', 'Day of signing'),
    ],
  },
  {
    title: 'Signer',
    icon: UserRound,
    fields: [
      field('name', 'As they sign'),
      field('email', 'Their address'),
      field('company', 'Who they act for'),
      field('title', 'Their position'),
    ],
  },
  {
    title: 'To fill in',
    icon: TextCursorInput,
    fields: [
      field('text', 'One line'),
      field('textarea', 'Several lines'),
      field('checkbox', 'Yes or no'),
      field('dropdown', 'One of several'),
    ],
  },
]

/** How a placed field asks its signer. */
export interface FieldConfig {
  label: string
  required: boolean
  placeholder: string
  /** One on each line, of a drop-down. */
  options: string
}

export const usualConfig = (type: string): FieldConfig => ({
  label: '',
  required: isSignedByHand(type) || type === 'date_signed',
  placeholder: '',
  options: '',
})
