/*
 * Reads the two texts of a comparison as queries, side 0 for the left and side 1 for the right.
 * Each side gets a key from what was chosen, and a side without a choice stays disabled. The read
 * then branches by kind: a file, a sample, a version, or the document itself.
 */
import { useQuery } from '@tanstack/react-query'
import { loadRecordTexts } from '#apps/scrivana/public.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { isSample } from '../records/sampled.ts'
import { sampleDrafts } from '../records/samples/documents.ts'

/** A text of the comparison: of a document, one of its versions, or a file from elsewhere. */
export type ComparedText = { documentId: string; versionId?: string } | { file: File }

/**
 * Weak, so that a key doesn't keep its file in memory.
 */
const fileNames = new WeakMap<File, string>()
const keyOf = (text: ComparedText | undefined) => {
  if (!text || 'documentId' in text) return text ?? null
  // Two files may have one name.
  const known = fileNames.get(text.file) ?? crypto.randomUUID()
  fileNames.set(text.file, known)
  return known
}

async function read(text: ComparedText, side: 0 | 1): Promise<RichDocument> {
  const texts = await loadRecordTexts()
  if ('file' in text) return (await texts.readWordFile(text.file)).content
  // Samples are chosen by side and not by id, so the query key must hold the side too.
  if (isSample(text.documentId)) return sampleDrafts[side]
  if (text.versionId) return queryClient.fetchQuery(texts.versionText(text.versionId))
  return (await texts.readText('juriva_documents', text.documentId)).content
}

const compared = (text: ComparedText | undefined, side: 0 | 1) =>
  tableQuery<RichDocument>({
    key: ['juriva-compared-text', side, keyOf(text)],
    tables: [],
    enabled: Boolean(text),
    staleTime: Number.POSITIVE_INFINITY,
    read: () => read(text!, side),
  })

export const useComparedTexts = (left?: ComparedText, right?: ComparedText) =>
  [useQuery(compared(left, 0)), useQuery(compared(right, 1))] as const
