/*
 * Offers the ways to choose one side of a comparison and reports each choice through onChange. It
 * keeps no choice itself: document, version and file name are all read from value. The list of
 * versions is queried for the chosen document, and the field for Word files appears only where
 * takesFiles is set.
 */
import { useQuery } from '@tanstack/react-query'
import { Upload } from 'lucide-react'
import { useId } from 'react'
import { loadRecordTexts } from '#apps/scrivana/public.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import type { LegalDocument } from '../records/documents.ts'
import { isSample } from '../records/sampled.ts'
import type { ComparedText } from './useComparedTexts.ts'

/**
 * The id is part of the key, so each document has its own cached list. Without a document, or for
 * a sample, the query stays disabled and the choice offers only 'As it is now'.
 */
const versionsOf = (documentId: string | undefined) =>
  tableQuery({
    key: ['juriva-compare-versions', documentId ?? null],
    tables: ['scrivana_versions'],
    enabled: Boolean(documentId) && !isSample(documentId),
    // The text functions are loaded when the query runs. An answer of null or undefined becomes an
    // empty list.
    read: async () =>
      (await (await loadRecordTexts()).versionsOf('juriva_documents', documentId ?? '')) ?? [],
  })

interface SideChoiceProps {
  label: string
  documents: readonly LegalDocument[]
  value: ComparedText | undefined
  /**
   * Gets a whole new value each time, not a patch. Picking another document therefore drops the
   * version that belonged to the former one.
   */
  onChange: (value: ComparedText) => void
  /** Whether a file from elsewhere can stand on this side. */
  takesFiles?: boolean
}

/** Which text stands on one side: a document as it is now, one of its versions, or a Word file. */
export function SideChoice({ label, documents, value, onChange, takesFiles }: SideChoiceProps) {
  const { shortMoment } = useNotation()
  const fileId = useId()
  // The value is a union, told apart by its keys: a file has no documentId, and then the version
  // choice isn't drawn.
  const documentId = value && 'documentId' in value ? value.documentId : undefined
  const versionId = value && 'versionId' in value ? value.versionId : undefined
  const { data: versions = [] } = useQuery(versionsOf(documentId))
  // A file is none of the listed documents, so its name is shown as the placeholder of the empty
  // document choice.
  const name = value && 'file' in value ? value.file.name : undefined
  return (
    <fieldset className="flex min-w-0 flex-1 basis-72 flex-wrap items-center gap-2">
      <legend className="mb-1 font-medium text-sm">{label}</legend>
      <div className="min-w-48 flex-1">
        <Combobox
          aria-label={`${label}: document`}
          value={documentId ?? null}
          placeholder={name ?? 'Choose a document…'}
          options={documents.map(({ id, title }) => ({ value: id, text: title }))}
          most={100}
          onValueChange={(id) => onChange({ documentId: id })}
        />
      </div>
      {documentId && (
        <Select
          aria-label={`${label}: version`}
          className="w-44"
          value={versionId ?? ''}
          onValueChange={(id) => onChange(id ? { documentId, versionId: id } : { documentId })}
          options={[
            { value: '', label: 'As it is now' },
            ...versions.map(({ id, version_number, created_at }) => ({
              value: id,
              label: `Version ${version_number}`,
              detail: shortMoment(created_at),
            })),
          ]}
        />
      )}
      {takesFiles && (
        <label
          htmlFor={fileId}
          className="flex h-8 cursor-pointer items-center gap-1.5 rounded-md border px-2.5 text-sm focus-within:outline-2 hover:bg-accent"
        >
          <Upload aria-hidden className="size-4" /> Word file
          <input
            id={fileId}
            type="file"
            accept=".docx"
            className="sr-only"
            onChange={({ target }) => {
              // Undefined when no file was picked, in which case the present choice stays.
              const [file] = target.files ?? []
              if (file) onChange({ file })
              // Emptied after the file was taken, because the browser reports no change when the
              // same file is picked again, as after editing it in Word.
              target.value = ''
            }}
          />
        </label>
      )}
    </fieldset>
  )
}
