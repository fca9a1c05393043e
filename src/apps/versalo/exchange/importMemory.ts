/*
 * Loads a translation memory from a TMX file part by part. A worker reads the file and reports
 * entries; each part is stored in the database before the next is asked for, so parts do not pile
 * up in memory. The run ends when the worker is done, fails or the signal aborts, and the worker
 * is terminated in each case.
 */
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { counted } from '#core/ui/notation.ts'
import { storableText } from '#lib/text.ts'
import type { TmxEntry } from './tmx.ts'

type Report = { part: TmxEntry[]; share: number } | { isDone: true } | { failure: string }

/** Adds a part of a file, by its pairs of languages, and gives how many were new. */
async function addPart(workspaceId: string, part: readonly TmxEntry[]): Promise<number> {
  // One database call takes a single pair of languages, so a mixed part is split first.
  const groups = Map.groupBy(part, (entry) => `${entry.source_language} ${entry.target_language}`)
  let added = 0
  for (const group of groups.values()) {
    added += await callDatabase('versalo_import_memory', {
      p_workspace_id: workspaceId,
      p_from: group[0]!.source_language,
      p_to: group[0]!.target_language,
      p_pairs: group.map((entry) => ({
        source: storableText(entry.source_text),
        target: storableText(entry.target_text),
      })),
    })
  }
  return added
}

/** Takes a TMX file of any size in. What the memory knows already stays as it is. */
export const importMemory = (
  workspaceId: string,
  file: File,
  signal: AbortSignal,
  onProgress: (share: number) => void,
) =>
  write({
    run: () => {
      const worker = new Worker(new URL('./tmx.worker.ts', import.meta.url), { type: 'module' })
      const counts = { read: 0, added: 0 }
      return new Promise<typeof counts>((resolve, reject) => {
        // Aborting is no failure: it resolves with the counts so far, and what was stored stays.
        signal.addEventListener('abort', () => resolve(counts))
        worker.onerror = () => reject(new Error(`${file.name} could not be read.`))
        worker.onmessage = async ({ data }: MessageEvent<Report>) => {
          if ('failure' in data) return reject(new Error(data.failure))
          if ('isDone' in data) return resolve(counts)
          try {
            counts.added += await addPart(workspaceId, data.part)
            counts.read += data.part.length
            onProgress(data.share)
            worker.postMessage('more')
          } catch (error) {
            // A throw inside this async handler would not settle the outer promise, so it is
            // passed on by hand.
            reject(error)
          }
        }
        worker.postMessage(file)
      }).finally(() => worker.terminate())
    },
    changes: ['versalo_translation_memory'],
    success: ({ read, added }) => `${counted(added, 'new pair')} of ${counted(read, 'pair')} added`,
    failure: 'The memory could not be read',
  })
