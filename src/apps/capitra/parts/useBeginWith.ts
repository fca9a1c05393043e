import type { Entry, Register } from '#core/registers/register.ts'
import { useEntryScope } from './useEntryScope.ts'

/** A way to fill an empty list with what is usual. */
export function useBeginWith<Row extends Entry>(
  register: Register<Row>,
  usual: readonly object[],
  label = 'Begin with the usual ones',
) {
  const scopeId = useEntryScope(register)
  const { records } = register
  return {
    label,
    onClick: async () => {
      for (const one of usual) await records.add({ [records.scope]: scopeId, ...one } as never)
    },
  }
}
