import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { isDocumentKind } from '#lib/extraction/unifiedExtractionSchema.ts'
import { readFilled, readObject } from '#lib/read.ts'
import type { SafeInstrument } from '../../records/safes.ts'
import { normaliseDocumentResponse } from './documentDraft.ts'
import type { FileResult } from './fileResult.ts'
import { type InstrumentValueMatcher, normaliseSafeResponse } from './normaliseSafe.ts'
import { documentBody } from './readFile.ts'

async function ask<Name extends 'sharewick-extract-document' | 'sharewick-extract-safe'>(
  name: Name,
  body: BodyOf<Name>,
  signal: AbortSignal,
) {
  const answer = await callFunction(name, body, signal).catch((error: unknown) => {
    // Its kind tells whether a model is set up at all.
    if (error instanceof Error && error.message) throw error
    throw new Error('AI extraction failed')
  })
  const error = readFilled(readObject(answer).error)
  if (error) throw new Error(error)
  return readObject(answer)
}

/** Has a file read: first what kind of document it is, and then its records. */
export async function extractFile(
  file: File,
  companyId: string,
  instrumentValueMatcher: InstrumentValueMatcher,
  existingSafes: readonly SafeInstrument[],
  signal: AbortSignal,
): Promise<FileResult> {
  const body = { companyId, ...(await documentBody(file)) }
  const answer = await ask('sharewick-extract-document', body, signal)
  const kind = readFilled(answer.doc_kind) ?? 'unknown'
  if (kind === 'safe_or_note') {
    const safes = await ask('sharewick-extract-safe', body, signal)
    return normaliseSafeResponse(safes, file.name, instrumentValueMatcher, existingSafes)
  }
  if (!isDocumentKind(kind)) {
    throw new Error(
      `${file.name}: AI couldn't classify the document — please upload it via the matching tool directly.`,
    )
  }
  return normaliseDocumentResponse(answer, kind, file.name)
}
