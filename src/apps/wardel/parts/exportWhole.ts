import { messageOf } from '#core/data/errors.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'

interface Whole<T> {
  file: string
  /** The rows that come after those known already, and as many as fit into one answer. */
  readOn: (known: readonly T[]) => Promise<readonly T[]>
  size: number
  toCsv: (rows: readonly T[]) => string
  success?: string
}

/** Saves a list with all that isn't on screen yet, or nothing of it. */
export async function exportWhole<T>({
  file,
  readOn,
  size,
  toCsv,
  success,
}: Whole<T>): Promise<void> {
  const rows: T[] = []
  try {
    for (;;) {
      const next = await readOn(rows)
      rows.push(...next)
      if (next.length < size) break
    }
  } catch (error) {
    toast.error('Nothing was exported', { description: messageOf(error) })
    return
  }
  saveTextFile(file, toCsv(rows), 'text/csv')
  if (success) toast.success(success)
}
