import type { StatusWords } from '../parts/StoredStatus.tsx'

export const roundStatuses: StatusWords = {
  draft: { label: 'Draft', tone: 'neutral' },
  open: { label: 'Open', tone: 'primary' },
  closing: { label: 'Closing', tone: 'warning' },
  closed: { label: 'Closed', tone: 'success' },
}
