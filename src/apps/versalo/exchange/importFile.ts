import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import type { SourceOptions } from '#lib/localisation/readSource.ts'
import { plural, storableText } from '#lib/text.ts'
import type { Project } from '../records/projects.ts'
import { workOnFile } from './fileWork.ts'

export interface FileToImport {
  file: File
  options?: SourceOptions
  languages: readonly string[]
}

const atOnce = 2500

/** A name that every store takes; people read the one in the record. */
const safeName = (name: string) =>
  name
    .normalize('NFKD')
    .replace(/[^\w.-]+/g, '_')
    .slice(-80)

/** Reads a file, keeps it as it came, and puts its texts into the project. It appears when all are there. */
export const importFile = (
  project: Pick<Project, 'id' | 'workspace_id' | 'source_language'>,
  { file, options, languages }: FileToImport,
  onProgress?: (share: number) => void,
) =>
  write({
    async run() {
      const { units, segmentCount, metadata, file_type, source_language } = await workOnFile(
        'read',
        {
          file,
          options,
          languages,
        },
      )
      if (segmentCount === 0) throw new Error('No translatable segments found in this file')
      const path = `${project.id}/${Date.now()}_${safeName(file.name)}`
      const { error } = await s3Bucket('versalo', project.workspace_id).upload(path, file, {
        contentType: 'application/octet-stream',
      })
      if (error) throw error
      const fileId = await callDatabase('versalo_begin_file', {
        p_project_id: project.id,
        p_languages: [...languages],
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
      for (let start = 0; start < units.length; start += atOnce) {
        const part = JSON.parse(JSON.stringify(units.slice(start, start + atOnce)), (_, value) =>
          typeof value === 'string' ? storableText(value) : value,
        )
        await callDatabase('versalo_add_units', { p_file_id: fileId, p_units: part })
        onProgress?.(Math.min(1, (start + atOnce) / units.length))
      }
      const count = units.reduce((sum, { only }) => sum + (only ? 1 : languages.length), 0)
      await callDatabase('versalo_open_file', { p_file_id: fileId, p_count: count })
      return { fileId, segmentCount }
    },
    changes: ['versalo_files', 'versalo_translations', 'versalo_projects'],
    success: ({ segmentCount }) =>
      `Imported ${segmentCount} segments × ${plural(languages.length, 'language')}`,
    failure: false,
  })
