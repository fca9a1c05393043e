import { Badge, StatusBadge, type Tone } from '#core/ui/Badge.tsx'

/** What each stored status is called, and how it is marked. */
export type StatusWords = Record<string, { label: string; tone: Tone }>

interface StoredStatusProps {
  status: string
  words: StatusWords
  /** A record that was put away says only that. */
  archived?: boolean
}

/** Where a record stands. A status that the product doesn't know keeps its own word. */
export function StoredStatus({ status, words, archived }: StoredStatusProps) {
  if (archived) return <Badge tone="outline">Archived</Badge>
  const known = words[status]
  return <StatusBadge tone={known?.tone}>{known?.label ?? status}</StatusBadge>
}
