/*
 * Changes many contracts at once. Status, archiving, restoring and deleting go through the
 * contract records, which take the chosen rows and the words for the messages. Signing elsewhere
 * and tagging call the database in their own way, and so name the tables they touch themselves.
 * Tagging also compares how many rows were reached with how many were asked for.
 */
import { changeMany } from '#core/data/changeMany.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { tagAll } from '#core/tags/changeTags.ts'
import type { Day } from '#lib/day.ts'
import { type Contract, contracts } from './contracts.ts'

const changes = ['pactora_contracts', 'scrivana_documents', 'history'] as const
const counted = (count: number) => `${count} contract${count === 1 ? '' : 's'}`

/** What the row rules hide counts as refused, and not as done. */
function requireAll(ids: readonly string[], found: number): number {
  // With five ids and three rows found, the message speaks of "2 contracts".
  if (found < ids.length) {
    throw new Error(
      `You may not change ${counted(ids.length - found)} of these, or somebody has deleted them.`,
    )
  }
  return ids.length
}

const words = { noun: 'contract', nameOf: ({ title }: Contract) => title }

export const batchChangeStatus = (chosen: readonly Contract[], status: string) =>
  contracts.updateMany(chosen, { status }, { ...words, done: 'updated' })

/** Brings contracts into force that were signed outside the suite. */
export const batchSignedElsewhere = (
  chosen: readonly Contract[],
  { day, how, scanId }: { day: Day; how: string; scanId: string | undefined },
) =>
  changeMany({
    ...words,
    items: chosen,
    done: 'updated',
    // One call covers all the ids, and the scan is passed along if there is one.
    ask: async (ids) => {
      await callDatabase('pactora_signed_elsewhere', {
        p_contract_ids: ids,
        p_day: day,
        p_how: how,
        ...(scanId && { p_attachment_id: scanId }),
      })
      // The call reports nothing per contract, so once it has returned without throwing, each id
      // is given back as done.
      return { data: ids.map((id) => ({ id })), error: null }
    },
    changes: [...changes, 'pactora_parties'],
  })

/**
 * The time is taken once, so all contracts of a batch carry the same one; batchRestore clears it
 * again.
 */
export const batchArchive = (chosen: readonly Contract[]) =>
  contracts.updateMany(
    chosen,
    { archived_at: new Date().toISOString() },
    { ...words, done: 'archived' },
  )

export const batchRestore = (chosen: readonly Contract[]) =>
  contracts.updateMany(chosen, { archived_at: null }, { ...words, done: 'restored' })

/** Each tag is added by itself, so that two people don't take away each other's. */
export const batchAddTags = (ids: string[], tags: readonly string[]) =>
  write({
    run: async () => {
      // One tag after the other, each checked before the next. A shortfall throws and ends the
      // loop.
      for (const add of tags) {
        requireAll(ids, await tagAll('pactora_contracts', ids, { add }))
      }
      return ids.length
    },
    changes,
    // The count is what run returned, the number of contracts and not of tags.
    success: (count) => `Tagged ${counted(count)}`,
    failure: 'Batch tag failed',
  })

export const batchDelete = (chosen: readonly Contract[]) => contracts.removeMany(chosen, words)
