import { Select } from '#core/ui/Select.tsx'
import { type DocumentStatus, documentStatuses, statusOf } from '../records/documentStatuses.ts'

interface DocumentStatusSelectProps {
  status: string
  /** Without it the status can only be read. */
  onStatusChange?: (status: DocumentStatus) => void
}

const options = documentStatuses.map(({ value, label, dot }) => ({
  value,
  label,
  icon: <span aria-hidden className={`size-2 shrink-0 rounded-full ${dot}`} />,
}))

export const DocumentStatusSelect = ({ status, onStatusChange }: DocumentStatusSelectProps) => (
  <Select
    size="sm"
    aria-label="Document status"
    value={statusOf(status).value}
    onValueChange={onStatusChange}
    disabled={!onStatusChange}
    options={options}
    className="w-32 shrink-0 border-transparent bg-transparent hover:bg-accent"
  />
)
