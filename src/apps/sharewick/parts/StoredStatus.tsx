import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'

/** What each stored status is called, and how it is marked. */
export type StatusWords = Record<string, { label: string; tone: Tone }>

/** Where a record stands. A status that the product doesn't know keeps its own word. */
export function StoredStatus({ status, words }: { status: string; words: StatusWords }) {
  const known = words[status]
  return <StatusBadge tone={known?.tone}>{known?.label ?? status}</StatusBadge>
}
