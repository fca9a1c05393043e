import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { isSample, useSampleList } from '../records/sampled.ts'
import { sampleMatters } from '../records/samples/matters.ts'
import { useJuriva } from './useJuriva.ts'

export type NamedMatter = [id: string, title: string, number: string, client: string]

const namesOf = (workspaceId: string | undefined) =>
  tableQuery<NamedMatter[]>({
    key: ['juriva-matter-names', workspaceId ?? null],
    tables: ['juriva_matters'],
    enabled: Boolean(workspaceId) && !isSample(workspaceId),
    staleTime: 60_000,
    read: async () =>
      (await callDatabase('juriva_matter_names', {
        p_workspace_id: workspaceId ?? '',
      })) as unknown as NamedMatter[],
  })

/** The names of all matters, the open ones first. */
export function useMatterNames(): readonly NamedMatter[] {
  const { scopeId } = useJuriva()
  const samples = useSampleList(sampleMatters)
  const { data } = useQuery(namesOf(scopeId))
  return useMemo(
    () =>
      isSample(scopeId)
        ? samples.map(({ id, title, matter_number, client }) => [id, title, matter_number, client])
        : (data ?? []),
    [scopeId, samples, data],
  )
}

interface MatterInputProps {
  /** Empty for none. */
  value: string
  onValueChange: (id: string) => void
  /** What stands for none. */
  none?: string
  'aria-label'?: string
  className?: string
}

export function MatterInput({ none = 'No matter', ...props }: MatterInputProps) {
  const names = useMatterNames()
  const options = useMemo(
    () => [
      { value: '', text: none },
      ...names.map(([value, text, detail, keywords]) => ({ value, text, detail, keywords })),
    ],
    [names, none],
  )
  return <Combobox {...props} options={options} most={100} />
}
