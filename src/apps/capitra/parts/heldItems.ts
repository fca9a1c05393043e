import type { Entry, RegisterRecords } from '#core/registers/register.ts'
import { partName } from '#lib/jsonParts.ts'

interface Item {
  id: string
}

/** Changes single items of a list that an entry holds, so that a colleague's other ones stay. */
export function heldItems<Held extends Item>(
  records: RegisterRecords<Entry & Record<string, unknown>> | RegisterRecords<never>,
  entryId: string,
  key: string,
  items: readonly Held[] | undefined,
) {
  const write = (values: object) => records.update({ id: entryId, ...values } as never)
  return {
    change: (id: string, field: keyof Held & string, value: unknown) =>
      write({ [partName(key, id, field)]: value }),
    add(item: Omit<Held, 'id'>) {
      const added = { ...item, id: crypto.randomUUID() }
      return write(items ? { [partName(key, added.id)]: added } : { [key]: [added] })
    },
    remove: (id: string) => write({ [partName(key, id)]: null }),
  }
}
