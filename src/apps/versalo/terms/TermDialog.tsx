/*
 * Shows the form in which a glossary term is written or changed. Its fields start from the given
 * term, or from the user's default languages and empty texts for a new one, and each field writes
 * its change back into the same form values. On submission the two words are checked first; a
 * failed check returns a message under the field's name and nothing is saved. Otherwise the texts
 * are trimmed and go to the glossary together with the term that was opened.
 */
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useFormValues } from '#core/ui/useFormValues.ts'
import { languageOptions } from '../parts/LanguageName.tsx'
import { type GlossaryTerm, glossary } from '../records/terms.ts'
import { useUserSettings } from '../settings/userSettings.ts'

/**
 * The value goes into the record and the label into the list. They differ only for properNoun,
 * which is shown as “proper noun”.
 */
const speech = ['noun', 'verb', 'adjective', 'adverb', 'properNoun', 'other'].map((value) => ({
  value,
  label: value === 'properNoun' ? 'proper noun' : value,
}))

interface TermDialogProps {
  workspaceId: string
  /**
   * Left out for a new term. The title, the button and the starting values depend on it, and it is
   * passed to the glossary's save as it came.
   */
  term?: GlossaryTerm
  onClose: () => void
}

export function TermDialog({ workspaceId, term, onClose }: TermDialogProps) {
  const { settings } = useUserSettings()
  // Inputs hold strings, so what is null in the record becomes '' here, and filled turns it back
  // on saving. The ?? matters for the switches: a stored exact_match of false stays false, and
  // only a new term starts with true.
  const [values, set] = useFormValues({
    source_language: term?.source_language ?? settings.default_source_language,
    target_language: term?.target_language ?? settings.default_target_language,
    source_term: term?.source_term ?? '',
    target_term: term?.target_term ?? '',
    definition: term?.definition ?? '',
    context_example: term?.context_example ?? '',
    category: term?.category ?? '',
    part_of_speech: term?.part_of_speech ?? '',
    notes: term?.notes ?? '',
    is_forbidden: term?.is_forbidden ?? false,
    case_sensitive: term?.case_sensitive ?? false,
    exact_match: term?.exact_match ?? true,
  })
  // Optional texts are stored as null when nothing is in them: '  ' gives null, ' law ' gives
  // 'law'.
  const filled = (text: string) => text.trim() || null
  return (
    <FormDialog
      title={term ? 'Edit term' : 'New term'}
      submitLabel={term ? 'Save' : 'Add term'}
      onClose={onClose}
      onSubmit={async () => {
        // A term of spaces alone counts as empty. The key of the returned object is the name of
        // the Field below that the message belongs to.
        if (!values.source_term.trim()) return { source_term: 'Write the term.' }
        // A forbidden term may go without a translation, because checkTermCompliance then still
        // looks for the source word in the target text. An ordinary term without one could never
        // be found compliant there.
        if (!values.target_term.trim() && !values.is_forbidden) {
          return { target_term: 'Write what it is in the other language.' }
        }
        // The spread has to come first, so that the trimmed texts replace the raw ones. Languages
        // and the three switches pass through unchanged. An empty target_term is stored as '' and
        // not as null, since the matching code expects a string there. A failure is not caught
        // here and goes on to the form that called the handler.
        await glossary.save(term, {
          ...values,
          workspace_id: workspaceId,
          source_term: values.source_term.trim(),
          target_term: values.target_term.trim(),
          definition: filled(values.definition),
          context_example: filled(values.context_example),
          category: filled(values.category),
          part_of_speech: filled(values.part_of_speech),
          notes: filled(values.notes),
        })
      }}
    >
      <Field label="From">
        <Combobox
          options={languageOptions}
          value={values.source_language}
          onValueChange={(source_language) => set({ source_language })}
        />
      </Field>
      <Field label="Into">
        <Combobox
          options={languageOptions}
          value={values.target_language}
          onValueChange={(target_language) => set({ target_language })}
        />
      </Field>
      <Field label="Term" name="source_term">
        <Input
          dir="auto"
          maxLength={500}
          value={values.source_term}
          onValueChange={(source_term) => set({ source_term })}
        />
      </Field>
      <Field
        label={values.is_forbidden ? 'Forbidden translation' : 'Translation'}
        name="target_term"
      >
        <Input
          dir="auto"
          maxLength={500}
          value={values.target_term}
          onValueChange={(target_term) => set({ target_term })}
        />
      </Field>
      <Field label="Part of speech" optional>
        <Select
          options={speech}
          value={values.part_of_speech || null}
          onValueChange={(part_of_speech) => set({ part_of_speech })}
        />
      </Field>
      <Field label="Subject" optional>
        <Input
          dir="auto"
          maxLength={200}
          value={values.category}
          onValueChange={(category) => set({ category })}
        />
      </Field>
      <Field label="Definition" optional className="col-span-2">
        <Textarea
          rows={2}
          dir="auto"
          maxLength={5000}
          value={values.definition}
          onChange={({ target }) => set({ definition: target.value })}
        />
      </Field>
      <Field label="Example" optional className="col-span-2">
        <Input
          dir="auto"
          maxLength={5000}
          value={values.context_example}
          onValueChange={(context_example) => set({ context_example })}
        />
      </Field>
      <div className="col-span-2 flex flex-wrap gap-x-6 gap-y-2">
        <Checkbox
          label="Only as a whole word"
          checked={values.exact_match}
          onCheckedChange={(exact_match) => set({ exact_match })}
        />
        <Checkbox
          label="Capitals count"
          checked={values.case_sensitive}
          onCheckedChange={(case_sensitive) => set({ case_sensitive })}
        />
        <Checkbox
          label="Forbidden"
          checked={values.is_forbidden}
          onCheckedChange={(is_forbidden) => set({ is_forbidden })}
        />
      </div>
    </FormDialog>
  )
}
