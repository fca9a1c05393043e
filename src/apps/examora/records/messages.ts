import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type CandidateLetter, candidateLetters } from '#lib/assessments/candidateLetters.ts'
import { plural } from '#lib/text.ts'
import { entryList } from './entries.ts'

export type HubMessage = Row<'examora_messages'>

export const messages = defineRecords({
  table: 'examora_messages',
  key: 'examora-messages',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
})

export interface MessageTemplate {
  /** Of those that come with the app: a workspace's own text takes the place of theirs. */
  key: string
  name: string
  category: string
  subject: string
  body: string
}

type StoredLetter = MessageTemplate & { id: string }

export const letterEntries = entryList<StoredLetter>('letter')

/** The letters of a workspace: its own, and those that came with the app where it has none. */
export function useLetters(workspaceId: string): (MessageTemplate & { id?: string })[] {
  const { rows } = letterEntries.useList(workspaceId)
  const usual = (Object.keys(candidateLetters) as CandidateLetter[]).map((key) => {
    const { label: name, ...letter } = candidateLetters[key]
    return rows.find((row) => row.key === key) ?? { key, name, ...letter }
  })
  return [...usual, ...rows.filter(({ key }) => !Object.hasOwn(candidateLetters, key))]
}

interface Written {
  workspaceId: string
  candidateIds: readonly string[]
  kind: string
  subject: string
  body: string
  /** Now, unless it waits. */
  at?: string
}

export const writeToCandidates = (letter: Written) =>
  write({
    run: () =>
      callDatabase('examora_write', {
        p_workspace_id: letter.workspaceId,
        p_candidate_ids: [...letter.candidateIds],
        p_kind: letter.kind,
        p_subject: letter.subject,
        p_body: letter.body,
        p_at: letter.at,
      }),
    changes: ['examora_messages'],
    success: (count) => `${plural(count, 'letter')} on the way`,
  })

export const handleMessage = (id: string, act: 'star' | 'retry' | 'cancel') =>
  write({
    run: () => callDatabase('examora_handle_message', { p_id: id, p_act: act }),
    changes: ['examora_messages'],
  })
