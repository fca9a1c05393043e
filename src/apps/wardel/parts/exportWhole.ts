import { messageOf } from '#core/data/errors.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'

interface Whole<T> {
  file: string
  /** The rows that come after those known already, and as many as fit into one answer. */
  readOn: (known: readonly T[]) => Promise<readonly T[]>
  size: number
  toCsv: (rows: readonly T[]) => string | Promise<string>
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
  let text: string
  try {
    for (;;) {
      const next = await readOn(rows)
      rows.push(...next)
      if (next.length < size) break
    }
    text = await toCsv(rows)
  } catch (error) {
    toast.error('Nothing was exported', { description: messageOf(error) })
    return
  }
  saveTextFile(file, text, 'text/csv')
  if (success) toast.success(success)
}
