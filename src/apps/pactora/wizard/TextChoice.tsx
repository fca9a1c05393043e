/*
 * Offers the texts that a new contract can start from, and translates the chosen option into what
 * the database call needs. Workspace templates and ready-made ones are joined into one list, both
 * narrowed to a single contract type. The caller holds the chosen value and gives it to textOf
 * when the contract is created.
 */
import { useQuery } from '@tanstack/react-query'
import type { Json } from '#core/data/client.ts'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { readyTemplates } from '../ready/readyTemplates.ts'
import { templates } from '../records/templates.ts'

/**
 * At most one of the two is set: the id for a workspace template, the content itself for a
 * ready-made one, neither for the empty page.
 */
export interface StartingText {
  templateId?: string
  content?: Json
}

/** The texts that a contract of a type can begin with: the workspace's templates first, then those of the app. */
export function useStartingTexts(type: string) {
  const { workspaceId } = usePactora()
  const { rows } = templates.useList(workspaceId)
  const { data: ready = [] } = useQuery(readyTemplates)
  const own = rows.filter(({ is_active, contract_type }) => is_active && contract_type === type)
  const brought = ready.filter((template) => template.type === type)
  return {
    options: [
      ...own.map(({ id, name }) => ({ value: id, label: name })),
      ...brought.map(({ id, title }) => ({ value: id, label: title, detail: 'Ready-made' })),
      { value: '', label: 'An empty page' },
    ],
    textOf: (chosen: string): StartingText => {
      // An id that is not among the ready-made ones of this type counts as a workspace template,
      // so a choice has to be dropped when the type changes.
      const template = brought.find(({ id }) => id === chosen)
      if (template) return { content: template.content as unknown as Json }
      return chosen ? { templateId: chosen } : {}
    },
  }
}

interface TextChoiceProps {
  texts: ReturnType<typeof useStartingTexts>
  value: string
  onChange: (value: string) => void
}

export const TextChoice = ({ texts, value, onChange }: TextChoiceProps) => (
  <Field
    label="Begin with"
    help="Names, dates and the value are filled in from what you enter next."
  >
    <Select options={texts.options} value={value} onValueChange={onChange} />
  </Field>
)
