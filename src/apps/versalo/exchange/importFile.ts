/*
 * Brings source files into a project and adds languages to files already there. Both ways read the
 * texts in a worker, limit them, announce the file or the languages to the database, send the
 * units in parts and finally open the file with the number of texts expected. That order matters:
 * the parts need the file's id, and opening comes last so that a half-sent file does not appear.
 * Where a new version replaces an older one, its texts are first matched with the former segments,
 * language by language.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import type { SourceOptions } from '#lib/localisation/readSource.ts'
import type { Unit } from '#lib/localisation/units.ts'
import { readObject } from '#lib/read.ts'
import { plural, storableText } from '#lib/text.ts'
import type { SourceFile } from '../records/files.ts'
import type { Project } from '../records/projects.ts'
import { keptSegments } from '../records/segments.ts'
import { workOnFile } from './fileWork.ts'
import { type FormerSegment, withFormer } from './formerTexts.ts'
import { originalOf } from './originalOf.ts'

export interface FileToImport {
  file: File
  options?: SourceOptions
  languages: readonly string[]
  /** The version whose place it takes. What was translated there goes on in the new one. */
  formerId?: string
}

/**
 * Units sent in one database call.
 */
const atOnce = 2500

type Told = (share: number) => void

/** What a file says of a text is cut where it is a book; the text itself never is. */
const withinLimits = (unit: Unit): Unit => {
  // Stops the whole import, before anything is uploaded or written. Exactly 100,000 still passes.
  if (unit.source.length > 100_000) {
    throw new Error(`Text ${unit.number} is longer than 100,000 letters. Split it in the file.`)
  }
  return {
    ...unit,
    before: unit.before?.slice(0, 10_000),
    after: unit.after?.slice(0, 10_000),
    tags: unit.tags?.slice(0, 50).map((tag) => tag.slice(0, 400)),
  }
}

async function sendUnits(fileId: string, units: readonly Unit[], onProgress?: Told) {
  for (let start = 0; start < units.length; start += atOnce) {
    // The round trip through JSON reaches strings at every depth, tags included, and drops fields
    // that are undefined.
    const part = JSON.parse(JSON.stringify(units.slice(start, start + atOnce)), (_, value) =>
      typeof value === 'string' ? storableText(value) : value,
    )
    await callDatabase('versalo_add_units', { p_file_id: fileId, p_units: part })
    // The last part is rarely full, hence the cap: 6,000 units report about 0.42, 0.83 and then 1
    // instead of 1.25.
    onProgress?.(Math.min(1, (start + atOnce) / units.length))
  }
}

/**
 * A unit bound to one language counts once, others once per language: three shared units and one
 * bound unit in two languages make 3 × 2 + 1 = 7.
 */
const countOf = (units: readonly Unit[], languages: readonly string[]) =>
  units.reduce((sum, { only }) => sum + (only ? 1 : languages.length), 0)

/** What a file holds so far, by its languages. */
async function segmentsOf(fileId: string) {
  const found = dataOf(
    await supabase.from('versalo_translations').select('id, language').eq('file_id', fileId),
  )
  const former = new Map<string, readonly FormerSegment[]>()
  for (const { id, language } of found ?? []) former.set(language, await keptSegments.read(id))
  return former
}

/** A name that every store takes; people read the one in the record. */
const safeName = (name: string) =>
  name
    .normalize('NFKD')
    .replace(/[^\w.-]+/g, '_')
    .slice(-80)

/** Reads a file, keeps it as it came, and puts its texts into the project. It appears when all are there. */
export const importFile = (
  project: Pick<Project, 'id' | 'workspace_id' | 'source_language'>,
  { file, options, languages: wanted, formerId }: FileToImport,
  onProgress?: Told,
) =>
  write({
    async run() {
      const former = formerId === undefined ? undefined : await segmentsOf(formerId)
      // Languages of the former version are carried over even if nobody asked for them; the Set
      // removes those named twice.
      const languages = [...new Set([...wanted, ...(former?.keys() ?? [])])]
      const {
        units: found,
        segmentCount,
        metadata,
        file_type,
        source_language,
      } = await workOnFile('read', {
        file,
        options,
        languages,
      })
      // Checked before the upload, so a file without texts leaves nothing behind.
      if (segmentCount === 0) throw new Error('No translatable segments found in this file')
      const units = (former ? withFormer(found, languages, former) : found).map(withinLimits)
      // The time keeps two uploads of the same name apart.
      const path = `${project.id}/${Date.now()}_${safeName(file.name)}`
      const { error } = await s3Bucket('versalo', project.workspace_id).upload(path, file, {
        contentType: 'application/octet-stream',
      })
      if (error) throw error
      // The upload is done by now, as the record points to its path. The options are kept in the
      // metadata because later exports and added languages must read the original in the same way.
      const fileId = await callDatabase('versalo_begin_file', {
        p_project_id: project.id,
        p_languages: languages,
        p_file: {
          name: file.name.replace(/\.[^.]*$/, ''),
          original_name: file.name,
          file_type,
          file_size: file.size,
          storage_path: path,
          source_language: source_language ?? project.source_language,
          metadata: { ...metadata, ...(options && { options: options as never }) },
        },
      })
      await sendUnits(fileId, units, onProgress)
      await callDatabase('versalo_open_file', {
        p_file_id: fileId,
        p_count: countOf(units, languages),
        p_former_id: formerId,
      })
      return { fileId, segmentCount, languages }
    },
    changes: ['versalo_files', 'versalo_translations', 'versalo_projects'],
    success: ({ segmentCount, languages }) =>
      `Imported ${segmentCount} segments × ${plural(languages.length, 'language')}`,
    failure: false,
  })

/** Has a file that is there already translated into more languages. */
export const addLanguages = (file: SourceFile, languages: readonly string[]) =>
  write({
    async run() {
      const options = readObject(readObject(file.metadata).options) as SourceOptions
      // Wrapped as a File again, since the worker needs the name to tell what kind of source it
      // is.
      const original = new File([await originalOf(file)], file.original_name)
      const { units } = await workOnFile('read', { file: original, options, languages })
      // With no former texts this only spreads the units: ten shared ones in two languages become
      // twenty, each bound to its language. That is why their plain number serves as the count
      // below.
      const own = withFormer(units, languages, new Map()).map(withinLimits)
      await callDatabase('versalo_begin_languages', {
        p_file_id: file.id,
        p_languages: [...languages],
      })
      await sendUnits(file.id, own)
      await callDatabase('versalo_open_file', {
        p_file_id: file.id,
        p_count: own.length,
        p_languages: [...languages],
      })
    },
    changes: ['versalo_files', 'versalo_translations', 'versalo_projects'],
    failure: 'The language could not be added',
  })
