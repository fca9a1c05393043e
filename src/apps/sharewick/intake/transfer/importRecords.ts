import type { Json } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { providerLabels } from './detectProvider.ts'
import type { ImportPlan } from './planImport.ts'
import type { EntityKind, ProviderPayload } from './providerExports.ts'

export interface ImportAnswer {
  inserted: number
  skipped: number
}

interface ImportRequest {
  source: string
  shareClasses?: object[]
  shareholders?: object[]
  rounds?: object[]
  grants?: object[]
}

/** Writes the records of a file in one transaction: all that are new, or none. */
export const importRecords = (
  companyId: string,
  request: ImportRequest,
  texts: { success: (answer: ImportAnswer) => string; log: string },
) =>
  write<ImportAnswer>({
    run: async () => {
      try {
        const answer = readObject(
          await callDatabase('sharewick_import_records', {
            p_company_id: companyId,
            p_payload: request as unknown as Json,
          }),
        )
        return { inserted: readNumber(answer.inserted, 0), skipped: readNumber(answer.skipped, 0) }
      } catch (cause) {
        console.error(texts.log, cause)
        const error = toBackendError(cause)
        error.message ||= 'Import failed; no records were changed'
        throw error
      }
    },
    changes: [
      'sharewick_share_classes',
      'sharewick_shareholders',
      'sharewick_funding_rounds',
      'sharewick_option_grants',
      'sharewick_audit_log',
    ],
    success: texts.success,
    untilShown: true,
  })

/** Sends the lists that the user keeps. What the plan skips goes along, marked, so that it is counted. */
export function importProviderPayload(
  companyId: string,
  payload: ProviderPayload,
  plan: ImportPlan,
  isIncluded: Record<EntityKind, boolean>,
) {
  const listOf = (kind: EntityKind) =>
    isIncluded[kind]
      ? plan[kind].map(({ record: { row: _, assumed: __, ...values }, is, note, classId }) => ({
          ...values,
          ...(classId && { share_class_id: classId, share_class_name: null }),
          ...(is === 'dup' && { duplicate: true }),
          // The user said that it is another one.
          ...(is === 'new' && note && { duplicate: false }),
        }))
      : []
  return importRecords(
    companyId,
    {
      source: providerLabels[payload.provider],
      shareClasses: listOf('shareClasses'),
      shareholders: listOf('shareholders'),
      rounds: listOf('rounds'),
      grants: listOf('grants'),
    },
    {
      success: ({ inserted, skipped }) =>
        `Imported ${inserted} record(s); ${skipped} duplicate(s) skipped`,
      log: 'Atomic cap-table import failed:',
    },
  )
}
