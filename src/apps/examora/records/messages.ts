/*
 * Lists the messages of a workspace, writes new ones to candidates, and keeps the letter templates
 * they start from. Templates come from two sources: those in `candidateLetters` and the
 * workspace's own, stored as entries of the kind `letter`; `useLetters` joins them by key.
 * `noticeFigures` turns a loosely typed database answer into counts for each letter and each
 * channel, so what shows it needs no checks of its own.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type CandidateLetter, candidateLetters } from '#lib/assessments/candidateLetters.ts'
import { sum } from '#lib/number.ts'
import { readNumber, readObject } from '#lib/read.ts'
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

/**
 * A stored letter has an id and one that came with the app has none, which is how the result of
 * `useLetters` tells them apart.
 */
type StoredLetter = MessageTemplate & { id: string; updated_at?: string }

export const letterEntries = entryList<StoredLetter>('letter')

/** The letters of a workspace: its own, and those that came with the app where it has none. */
export function useLetters(
  workspaceId: string,
): (MessageTemplate & { id?: string; updated_at?: string })[] {
  const { rows } = letterEntries.useList(workspaceId)
  const usual = (Object.keys(candidateLetters) as CandidateLetter[]).map((key) => {
    // The app calls the name `label`, stored rows call it `name`; renaming it gives both the same
    // shape.
    const { label: name, ...letter } = candidateLetters[key]
    // The stored letter replaces the usual one as a whole, not field by field, and stands in the
    // same place of the list.
    return rows.find((row) => row.key === key) ?? { key, name, ...letter }
  })
  // Letters under keys the app doesn't know follow at the end. `hasOwn` looks at the object's own
  // keys alone, so a letter with the key `toString` isn't mistaken for a usual one.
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
    // Without `at` the argument stays undefined and is left out of the request, which means now.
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

/**
 * Counts that are missing fall back to zero, so the sums below never meet undefined.
 */
const readCounts = (value: unknown) => {
  const { sent, failed } = readObject(value)
  return { sent: readNumber(sent, 0), failed: readNumber(failed, 0) }
}

/** How much went out by each way, and by each letter. */
export const noticeFigures = (workspaceId: string) =>
  tableQuery({
    key: ['examora-notice-figures', workspaceId],
    tables: ['examora_messages', 'webhook_deliveries'],
    read: async () => {
      const found = readObject(
        await callDatabase('examora_notice_figures', { p_workspace_id: workspaceId }),
      )
      const letters = new Map(
        Object.entries(readObject(found.letters)).map(([key, counts]) => [key, readCounts(counts)]),
      )
      const all = [...letters.values()]
      // Letters go out by email, so that channel is the sum over them: two letters with 3 and 4
      // sent make 7.
      const email = {
        sent: sum(all.map(({ sent }) => sent)),
        failed: sum(all.map(({ failed }) => failed)),
      }
      // The answer holds one number for notices and none for failures, so `failed` is fixed at 0
      // to give the three channels the same shape.
      const notices = { sent: readNumber(found.notices, 0), failed: 0 }
      return { letters, channels: { email, notices, webhooks: readCounts(found.webhooks) } }
    },
  })

/** Sends a letter to its writer, as an invented candidate would get it. */
export const tryLetter = (workspaceId: string, { subject, body }: MessageTemplate) =>
  write({
    // Takes the text as passed in, not a stored letter by its id, so a draft can be tried before
    // it is saved.
    run: () =>
      callDatabase('examora_try_letter', {
        p_workspace_id: workspaceId,
        p_subject: subject,
        p_body: body,
      }),
    changes: [],
    success: 'Sending test...',
  })
