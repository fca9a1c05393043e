/*
 * Does the heavy work on source files away from the page. Each message names one of three jobs and
 * brings what it needs; the answer goes back as a single message holding either a result or a
 * failure, which workOnFile turns into a settled promise before it ends the worker.
 */
import { csvRows } from '#lib/localisation/csvFile.ts'
import {
  decodeSource,
  kindOfSource,
  parseSource,
  writeTranslated,
} from '#lib/localisation/readSource.ts'
import { unitsOf } from '#lib/localisation/units.ts'
import type { FileAnswers, FileWork } from './fileWork.ts'

const work: { [Name in keyof FileWork]: (asked: FileWork[Name]) => Promise<FileAnswers[Name]> } = {
  // Only a sample goes back to the page: five texts to show and a hundred to compare. For a table
  // the first row is read as the column names.
  async look({ file, options }) {
    const bytes = new Uint8Array(await file.arrayBuffer())
    const parsed = parseSource(file.name, bytes, options)
    const { segments, source_language, target_language, languages } = parsed
    return {
      count: segments.length,
      sourceLanguage: source_language,
      targetLanguage: target_language,
      languages,
      hasTranslations: segments.some(
        ({ target_text, plural }) => target_text || plural?.targets.some(Boolean),
      ),
      texts: segments
        .slice(0, 5)
        .map(({ source_text, target_text }) => ({ source_text, target_text })),
      sources: segments.slice(0, 100).map(({ source_text }) => source_text),
      columns:
        kindOfSource(file.name) === 'csv'
          ? csvRows(decodeSource(bytes))[0]?.map(({ text }) => text)
          : undefined,
    }
  },
  async read({ file, options, languages }) {
    const bytes = new Uint8Array(await file.arrayBuffer())
    const parsed = parseSource(file.name, bytes, options)
    const { metadata, file_type, source_language, target_language } = parsed
    // The count is that of the parsed segments, before unitsOf turns them into units, so the two
    // numbers may differ.
    return {
      units: unitsOf(parsed, languages, target_language ?? options?.own),
      segmentCount: parsed.segments.length,
      metadata,
      file_type,
      source_language,
    }
  },
  // The name comes separately because a Blob has none.
  async write({ file, name, options, translations, language }) {
    const bytes = new Uint8Array(await file.arrayBuffer())
    return new Blob([writeTranslated(name, bytes, translations, language, options) as BlobPart])
  },
}

addEventListener('message', async ({ data: { name, asked } }) => {
  // An error left uncaught in this async handler would not reach the page's onerror, and its
  // promise would wait forever.
  try {
    const run = work[name as keyof FileWork] as (asked: unknown) => Promise<unknown>
    postMessage({ answer: await run(asked) })
  } catch (error) {
    postMessage({ failure: error instanceof Error ? error.message : 'Failed to import file' })
  }
})
