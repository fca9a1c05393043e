import { Combobox } from '#core/ui/Combobox.tsx'
import { documentStatusLook } from '../records/looks.ts'

interface AgreementPickerProps {
  agreements: readonly { id: string; title: string; status: string }[]
  value: string | null
  onValueChange: (id: string) => void
  className?: string
}

/** Chooses one of the workspace's agreements, for a screen about a single one. */
export function AgreementPicker({ agreements, ...props }: AgreementPickerProps) {
  return (
    <Combobox
      {...props}
      aria-label="Agreement"
      placeholder="Choose an agreement"
      searchPlaceholder="Search agreements"
      emptyText="No agreements found."
      options={agreements.map(({ id, title, status }) => ({
        value: id,
        text: title,
        detail: documentStatusLook(status).label,
      }))}
    />
  )
}
