import { callFunction } from '#core/data/functions.ts'
import { clamp } from '#lib/number.ts'
import { isObject, readFilled, readList, readNumber, readObject } from '#lib/read.ts'
import { storedSheet } from '#lib/signing/places.ts'
import type { EditorSigner } from './EditorPage.tsx'
import { type EditorField, newField } from './editorFields.ts'
import { catalogueEntry, isFieldType } from './fieldCatalogue.ts'

interface Placed {
  fields: EditorField[]
  /** Pages that the AI has not looked at. */
  unread?: string
  confidence: string
  documentType: string
}

/** What the AI proposes, brought onto the pages and to the signers that there are. */
export function readSuggestions(
  answer: unknown,
  pageCount: number,
  signers: readonly EditorSigner[],
): Placed | undefined {
  const body = readObject(answer)
  const result = isObject(body.result) ? body.result : body
  if (!Array.isArray(result.fields)) return undefined
  const fields = readList(result.fields).flatMap((suggestion) => {
    const { type, page, signer_index, x, y } = readObject(suggestion)
    if (!isFieldType(type)) return []
    const { defaultWidth, defaultHeight } = catalogueEntry(type)
    const within = (value: unknown, missing: number, most: number) =>
      Math.round(clamp(readNumber(value, missing), 0, most))
    const signer = signers[within(signer_index, 0, signers.length - 1)]
    return newField(
      type,
      clamp(Math.round(readNumber(page, 1)), 1, Math.max(1, pageCount)),
      within(x, 200, storedSheet.width - defaultWidth),
      within(y, 400, storedSheet.height - defaultHeight),
      signer?.id ?? null,
    )
  })
  return {
    fields,
    confidence: String(result.confidence ?? '—'),
    documentType: String(result.document_type || 'document'),
    unread: readFilled(result.unread),
  }
}

type Spot = Pick<EditorField, 'fieldType' | 'pageNumber' | 'x' | 'y' | 'width' | 'height'>

/** Proposed fields without those that would lie on one of their kind: the AI may have been asked before. */
export const withoutPlaced = <Field extends Spot>(
  proposed: readonly Field[],
  placed: readonly Spot[],
): Field[] =>
  proposed.filter((field) =>
    placed.every(
      (one) =>
        one.fieldType !== field.fieldType ||
        one.pageNumber !== field.pageNumber ||
        Math.abs(one.x - field.x) >= Math.min(one.width, field.width) ||
        Math.abs(one.y - field.y) >= Math.min(one.height, field.height),
    ),
  )

/** Asks where fields belong in an agreement's file, which the server reads itself. */
export async function autoPlaceFields(
  documentId: string,
  pageCount: number,
  signers: readonly EditorSigner[],
  signal: AbortSignal,
): Promise<Placed | undefined> {
  const payload = { documentId, signerNames: signers.map(({ name }) => name) }
  const answer = await callFunction('inkseal-ai', { action: 'detect_fields', payload }, signal)
  return readSuggestions(answer, pageCount, signers)
}
