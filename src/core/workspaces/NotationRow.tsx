import { Field } from '#core/ui/Field.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { type Notation, type NotationChoice, notationChoices } from '#lib/notation.ts'
import { changeNotation } from './notation.ts'
import { useWorkspace } from './WorkspaceProvider.tsx'
import { reaches } from './workspaces.ts'

/** Whether somebody may say how the workspace writes. */
export const useMayChangeNotation = (): boolean =>
  reaches(useWorkspace().currentWorkspace?.role, 'admin')

interface NotationRowProps {
  choice: NotationChoice
  label: string
}

/** How the workspace writes one thing. It holds at once, in every app. */
export function NotationRow({ choice, label }: NotationRowProps) {
  const { currentWorkspace } = useWorkspace()
  const { notation } = useNotation()
  const canChange = useMayChangeNotation()
  return (
    <Field
      layout="row"
      label={label}
      help={`In every app of the workspace.${canChange ? '' : ' An admin can change it.'}`}
      disabled={!canChange}
    >
      <Select<string>
        options={Object.entries(notationChoices[choice]).map(([value, words]) => ({
          value,
          label: words,
        }))}
        value={notation[choice]}
        onValueChange={(next) =>
          currentWorkspace &&
          changeNotation(currentWorkspace.id, { [choice]: next } as Partial<Notation>)
        }
        className="w-60 tabular-nums"
      />
    </Field>
  )
}
