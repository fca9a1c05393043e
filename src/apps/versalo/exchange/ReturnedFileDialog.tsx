/*
 * Reads an XLIFF file that came back, pairs its units with the segments and hands the changes to
 * `onApply`. State holds just the parsed file, a problem and the chosen export; matches, changes
 * and counts are worked out anew on each render. The time of the chosen export decides which
 * segments count as changed here since, and those are left alone.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { getLanguageName, languageCode } from '#lib/localisation/languages.ts'
import { decodeSource } from '#lib/localisation/readSource.ts'
import type { Translation } from '../records/files.ts'
import type { Segment } from '../records/segments.ts'
import { returnedChanges } from './returnedChanges.ts'
import { matchReimportUnits, parseXliffForReimport, type ReturnedFile } from './returnedFile.ts'

interface ReturnedFileDialogProps {
  translation: Translation
  segments: readonly Segment[]
  onClose: () => void
  /**
   * Keyed by the segment's id, with only the fields that change.
   */
  onApply: (changed: Map<string, Partial<Segment>>) => unknown
}

/**
 * The newest twenty exports in any format whose name begins with 'xliff'. Ordering by `id` as well
 * keeps those of the same moment in a steady order.
 */
const exportsOf = (translationId: string) =>
  tableQuery({
    key: ['versalo-exports', translationId],
    tables: ['versalo_exports'],
    read: async () =>
      dataOf(
        await supabase
          .from('versalo_exports')
          .select()
          .eq('translation_id', translationId)
          .like('format', 'xliff%')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(20),
      ) ?? [],
  })

/** Takes in what an outside translator did with an XLIFF file of this translation. */
export function ReturnedFileDialog({
  translation,
  segments,
  onClose,
  onApply,
}: ReturnedFileDialogProps) {
  const { moment } = useNotation()
  const { data: exports = [] } = useQuery(exportsOf(translation.id))
  const [returned, setReturned] = useState<ReturnedFile>()
  const [problem, setProblem] = useState<string>()
  const [chosen, setChosen] = useState<string>()
  // The newest export until one is chosen. With no exports this is undefined, and
  // `returnedChanges` gets no time to compare with.
  const exported = exports.find(({ id }) => id === chosen) ?? exports[0]
  // Before a file is read both lists are empty, so nothing has changed and the submit stays off.
  const { matched, unmatched } = returned
    ? matchReimportUnits(returned, segments)
    : { matched: [], unmatched: [] }
  const { changed, stays } = returnedChanges(matched, segments, exported?.created_at)
  // Brought to the same form as the translation's language before the two are compared. A file
  // that names no target language isn't held back.
  const language = returned?.targetLang && languageCode(returned.targetLang)
  const isOther = Boolean(language && language !== translation.language)
  return (
    <FormDialog
      title="Take a returned file in"
      description="An XLIFF file that went out from here, translated or corrected elsewhere."
      submitLabel={changed.size ? `Take ${counted(changed.size, 'translation')}` : 'Take in'}
      canSubmit={changed.size > 0 && !isOther}
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The braces keep back what `onApply` returns, since the result of a submit can carry
        // messages for fields.
        onApply(changed)
      }}
    >
      <FileDrop
        picks=".xlf,.xliff"
        title="Drop the file here, or choose it"
        onFiles={async ([file]) => {
          try {
            setReturned(
              parseXliffForReimport(decodeSource(new Uint8Array(await file!.arrayBuffer()))),
            )
            // A file that could be read clears the message about the one before it.
            setProblem(undefined)
          } catch (error) {
            // Drops the file read before, so its changes can't be taken in while the message
            // speaks of another one.
            setReturned(undefined)
            setProblem((error as Error).message)
          }
        }}
      />
      {problem && <Notice tone="destructive">{problem}</Notice>}
      {isOther && (
        <Notice tone="warning" title={`This file is in ${getLanguageName(language!)}`}>
          These segments are translated into {getLanguageName(translation.language)}.
        </Notice>
      )}
      {exports.length > 0 && (
        <Field
          label="It answers the export of"
          help="What was written here after that stays as it is."
        >
          <Select
            value={exported!.id}
            onValueChange={setChosen}
            options={exports.map(({ id, created_at }) => ({
              value: id,
              label: moment(created_at),
            }))}
          />
        </Field>
      )}
      {returned && !isOther && (
        <p className="text-muted-foreground">
          {counted(changed.size, 'new translation')} in {counted(returned.units.length, 'text')}.
          {stays > 0 && ` ${counted(stays, 'segment')} changed here since, or locked, stay.`}
          {unmatched.length > 0 && ` ${counted(unmatched.length, 'text')} belong to no segment.`}
        </p>
      )}
    </FormDialog>
  )
}
