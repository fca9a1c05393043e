import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { useProjects } from '../projects/projects.ts'
import type { EditorLine } from './editorLines.ts'

interface ProjectOfLinesProps {
  lines: readonly EditorLine[]
  onChange: (lines: EditorLine[]) => void
}

/** The project that a document is for. Where its lines name several, choosing one takes all of them there. */
export function ProjectOfLines({ lines, onChange }: ProjectOfLinesProps) {
  const { projects } = useProjects()
  const named = new Set(lines.map(({ project_id }) => project_id ?? ''))
  const offered = projects.filter(({ id, status }) => status === 'active' || named.has(id))
  if (offered.length === 0) return null
  return (
    <Field label="Project" optional>
      <Combobox
        value={named.size === 1 ? ([...named][0] ?? '') : null}
        placeholder="Several"
        options={[
          { value: '', text: 'None' },
          ...offered.map(({ id, name }) => ({ value: id, text: name })),
        ]}
        onValueChange={(id) => onChange(lines.map((line) => ({ ...line, project_id: id || null })))}
      />
    </Field>
  )
}
