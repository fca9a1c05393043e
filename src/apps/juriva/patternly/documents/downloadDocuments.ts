/*
 * Reads the bodies of the chosen documents by id, writes each in its own format, and saves one
 * file or a zip of several. Failures end here as a toast, so callers have nothing to catch. The
 * order of the found documents ties names to files.
 */
import { supabase } from '#core/data/client.ts'
import { inParts } from '#core/data/inParts.ts'
import { saveFile } from '#core/files/saveFile.ts'
import type { PaperFormat } from '#core/papers/savePaper.ts'
import { toast } from '#core/ui/toast.tsx'
import type { RichDocument } from '#lib/richText/document.ts'
import { plural } from '#lib/text.ts'
import {
  documentFileName,
  readParties,
  saveDocument,
  writeDocument,
} from '../generate/writeDocument.ts'
import type { GeneratedDocument } from '../records/documents.ts'

/**
 * Shared by the archive's progress, its success and any failure, so they take each other's place
 * as one toast.
 */
const progress = 'patternly-download'

/** A name of its own for each file of an archive. */
function namesOf(documents: readonly Pick<GeneratedDocument, 'title' | 'output_format'>[]) {
  // Counts how often a name came up. If two documents both give Lease.pdf, the second becomes
  // "Lease (2).pdf"; under one name it would overwrite the first in the archive's record.
  const used = new Map<string, number>()
  return documents.map(({ title, output_format }) => {
    const name = documentFileName(title, output_format as PaperFormat)
    const count = (used.get(name) ?? 0) + 1
    used.set(name, count)
    return count === 1 ? name : name.replace(/(\.\w+)$/, ` (${count})$1`)
  })
}

/** Writes the files of documents as they were kept: one by itself, several as an archive. */
export async function downloadDocuments(chosen: readonly GeneratedDocument[]): Promise<void> {
  try {
    const texts = await inParts(
      chosen.map(({ id }) => id),
      (part) =>
        supabase.from('patternly_generated_documents').select('id, body_tiptap').in('id', part),
    )
    const bodies = new Map(texts.map(({ id, body_tiptap }) => [id, body_tiptap]))
    // Documents whose body no longer comes back are left out, and the rest keep the order they
    // were chosen in.
    const found = chosen.filter(({ id }) => bodies.has(id))
    const written = ({
      id,
      title,
      language,
      signature_required,
      signature_parties,
    }: GeneratedDocument) => ({
      title,
      language: language || 'en',
      body: bodies.get(id) as unknown as RichDocument,
      parties: signature_required ? readParties(signature_parties) : [],
    })
    const [only] = found
    // Thrown into the catch below, which shows this text.
    if (!only) throw new Error('These documents are no longer there.')
    if (found.length === 1) {
      await saveDocument(written(only), only.output_format as PaperFormat)
      toast.success(`Downloaded "${only.title}"`)
      return
    }
    const names = namesOf(found)
    const files: Record<string, Uint8Array> = {}
    for (const [i, document] of found.entries()) {
      // Reports every tenth document: with 25, at 0, 10 and 20.
      if (i % 10 === 0) {
        toast.loading(`Writing ${i} of ${plural(found.length, 'document')}…`, { id: progress })
      }
      const file = await writeDocument(written(document), document.output_format as PaperFormat)
      files[names[i]!] = new Uint8Array(await file.arrayBuffer())
    }
    // Loaded only once an archive is needed, so a single file does without it.
    const { zip } = await import('fflate')
    const archive = await new Promise<Uint8Array>((done, fail) =>
      // PDF and Word files are packed already.
      zip(files, { level: 0 }, (error, data) => (error ? fail(error) : done(data))),
    )
    const name = `${found[0]!.template_title || 'documents'}.zip`
    saveFile(name, new Blob([archive as BlobPart], { type: 'application/zip' }))
    toast.success(`Downloaded ${plural(found.length, 'document')}`, { id: progress })
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'Failed to download'
    toast.error(reason, { id: progress })
  }
}
