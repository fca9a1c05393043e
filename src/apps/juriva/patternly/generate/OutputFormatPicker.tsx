/*
 * Offers three output formats as cards and hands the chosen one to the caller, which holds the
 * choice. A format that the caller does not allow stays in view but is disabled.
 */
import { FileCode, FileText, FileType } from 'lucide-react'
import type { PaperFormat } from '#core/papers/savePaper.ts'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'

/**
 * `as const` keeps each value a literal such as 'pdf'; as a plain string it would no longer fit
 * PaperFormat.
 */
const formats = [
  { value: 'pdf', label: 'PDF', description: 'To send and to sign', icon: FileText },
  { value: 'docx', label: 'Word', description: 'To go on writing', icon: FileType },
  { value: 'html', label: 'HTML', description: 'For the web and for mail', icon: FileCode },
] as const

interface OutputFormatPickerProps {
  format: PaperFormat
  onChange: (format: PaperFormat) => void
  /** The others can't be chosen. */
  allowedFormats: readonly string[]
}

export function OutputFormatPicker({ format, onChange, allowedFormats }: OutputFormatPickerProps) {
  return (
    <FieldGroup label="Output format">
      <OptionCardPicker
        aria-label="Output format"
        columns={3}
        options={formats.map((option) => ({
          ...option,
          disabled: !allowedFormats.includes(option.value),
        }))}
        value={format}
        onChange={onChange}
      />
    </FieldGroup>
  )
}
