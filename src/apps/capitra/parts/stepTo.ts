import type { RegisterRecords } from '#core/registers/register.ts'
import { toast } from '#core/ui/toast.tsx'

/** Brings an entry to another status, and says so: "Articles → Signed". */
export async function stepTo(
  records: Pick<RegisterRecords<never>, 'update'>,
  { id, name }: { id: string; name: string },
  status: string,
  label: string,
) {
  await records.update({ id, status } as never)
  toast.success(`${name} → ${label}`)
}
