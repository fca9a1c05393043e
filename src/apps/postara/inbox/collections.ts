import type { MailText } from '../texts/useMailLocale.tsx'

/** What people sort their mail into, for whoever has no labels yet; with the counts of the sample mailbox. */
export const collections = [
  { id: 'important', name: 'collections.name.important', sampleCount: 5 },
  { id: 'later', name: 'collections.name.later', sampleCount: 8 },
  { id: 'work', name: 'collections.name.work', sampleCount: 4 },
  { id: 'ideas', name: 'collections.name.ideas', sampleCount: 6 },
  { id: 'personal', name: 'collections.name.personal', sampleCount: 3 },
] as const satisfies readonly { id: string; name: MailText; sampleCount: number }[]
