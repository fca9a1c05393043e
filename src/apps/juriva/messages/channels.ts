import type { Tone } from '#core/ui/Badge.tsx'

interface Channel {
  label: string
  tone: Tone
  /** Where what is written there goes. */
  hint: string
}

/** A conversation stays in the channel in which it began. */
export const channels: Readonly<Record<string, Channel>> = {
  internal: { label: 'Internal', tone: 'primary', hint: 'Stays in the house.' },
  client: {
    label: 'Client',
    tone: 'success',
    hint: 'Stands on the client’s own page. A letter only tells that it is there.',
  },
  opposing: {
    label: 'Opposing',
    tone: 'destructive',
    hint: 'Goes out as your letter. Answers come back here.',
  },
}
export const channelOf = (channel: string): Channel => channels[channel] ?? channels.internal!
