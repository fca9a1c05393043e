import {
  AlignLeft,
  AtSign,
  BadgeCheck,
  Building2,
  Calendar,
  ChevronDown,
  type LucideIcon,
  PenTool,
  SquareCheck,
  TextCursorInput,
  Type,
  User,
} from 'lucide-react'
import type { ReactElement } from 'react'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { type FieldType, fieldTypeLabel } from '#lib/signing/fieldTypes.ts'

const icons: Record<FieldType, LucideIcon> = {
  signature: PenTool,
  initials: BadgeCheck,
  date_signed: Calendar,
  name: User,
  email: AtSign,
  company: Building2,
  title: Type,
  text: TextCursorInput,
  textarea: AlignLeft,
  checkbox: SquareCheck,
  dropdown: ChevronDown,
}
export const formFieldIcon = (type: string): LucideIcon =>
  icons[type as FieldType] ?? TextCursorInput

interface FormFieldTooltipProps {
  label: string
  fieldType: string
  required: boolean
  recipientColor: string
  isFilled: boolean
  displayValue?: string
  /** The field itself. */
  children: ReactElement
}

/** Says above a placed field whose it is, what belongs into it, and whether that is there. */
export function FormFieldTooltip({
  label,
  fieldType,
  required,
  recipientColor,
  isFilled,
  displayValue,
  children,
}: FormFieldTooltipProps) {
  const Icon = formFieldIcon(fieldType)
  const content = (
    <span className="flex flex-col gap-0.5 py-0.5">
      <span className="flex items-center gap-1.5 font-semibold">
        <span
          aria-hidden
          className="size-2 shrink-0 rounded-full"
          style={{ backgroundColor: recipientColor }}
        />
        {label}
      </span>
      <span className="flex items-center gap-1.5">
        <Icon aria-hidden className="size-3" />
        {fieldTypeLabel(fieldType)}
        {required && ' · Required'}
      </span>
      <span>
        {isFilled && displayValue
          ? `✓ ${displayValue}`
          : required
            ? 'Click to fill (required)'
            : 'Click to fill'}
      </span>
    </span>
  )
  return <Tooltip content={content}>{children}</Tooltip>
}
