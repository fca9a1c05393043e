import { useMemo } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { recentDocuments } from '../records/documents.ts'
import { useMatterNames } from './MatterInput.tsx'
import { useJuriva } from './useJuriva.ts'

interface DocumentInputProps {
  /** Empty for none. */
  value: string
  onValueChange: (id: string) => void
  /** What stands for none; without it there is no such choice. */
  none?: string
  'aria-label'?: string
  className?: string
}

/** One of the practice's papers, the one that was changed last on top. */
export function DocumentInput({ none, value, ...props }: DocumentInputProps) {
  const { scopeId } = useJuriva()
  const { rows } = recentDocuments.useList(scopeId)
  const names = useMatterNames()
  const options = useMemo(() => {
    const matters = new Map(names.map(([id, title]) => [id, title]))
    const listed = rows.map(({ id, title, matter_id }) => ({
      value: id,
      text: title,
      detail: matters.get(matter_id ?? ''),
    }))
    return none ? [{ value: '', text: none }, ...listed] : listed
  }, [rows, names, none])
  return (
    <Combobox
      {...props}
      placeholder="Choose a document…"
      value={value || (none ? '' : null)}
      options={options}
      most={100}
    />
  )
}
