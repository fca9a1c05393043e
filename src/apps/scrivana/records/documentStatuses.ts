/** Where a document stands on its way, each with the tone of its dot. */
export const documentStatuses = [
  { value: 'draft', label: 'Draft', dot: 'bg-muted-foreground' },
  { value: 'in_review', label: 'In review', dot: 'bg-warning' },
  { value: 'approved', label: 'Approved', dot: 'bg-primary' },
  { value: 'sent', label: 'Sent', dot: 'bg-primary' },
  { value: 'completed', label: 'Completed', dot: 'bg-success' },
  { value: 'declined', label: 'Declined', dot: 'bg-destructive' },
] as const

export type DocumentStatus = (typeof documentStatuses)[number]['value']

export const statusOf = (status: string | null) =>
  documentStatuses.find(({ value }) => value === status) ?? documentStatuses[0]
