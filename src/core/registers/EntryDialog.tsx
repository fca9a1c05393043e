/*
 * Lists an entry's filled fields in a dialog that offers no way to change them. The title comes
 * from `nameOf`, the status from `EntryStatus` where the register has statuses, and the other
 * fields are turned into something to show one by one. It holds no state of its own, so closing is
 * left to `onClose`.
 */
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { type Entry, nameOf, type Register } from './register.ts'
import { EntryStatus, shown } from './registerColumns.tsx'

interface EntryDialogProps<Row extends Entry> {
  register: Register<Row>
  entry: Row
  onClose: () => void
}

/** All that an entry holds, for whoever only reads it. */
export function EntryDialog<Row extends Entry>({
  register,
  entry,
  onClose,
}: EntryDialogProps<Row>) {
  const write = useNotation()
  // Drops the first field, so the order of `register.fields` decides what is missing from the
  // list.
  const [, ...fields] = register.fields
  return (
    <Dialog open onOpenChange={onClose} title={nameOf(register, entry)}>
      <DialogBody className="pb-5">
        <dl className="grid grid-cols-2 gap-x-6 gap-y-3">
          {register.statuses && (
            <div>
              <dt className="text-muted-foreground text-xs">Status</dt>
              <dd>
                <EntryStatus register={register} row={entry} />
              </dd>
            </div>
          )}
          {fields.map((field) => {
            // `shown` steps in only where `cell` is absent or gives null or undefined; an empty
            // string stays and leaves the field out.
            const value = field.cell?.(entry) ?? shown(entry, field, write)
            const isWide = field.isWide || field.kind === 'long'
            return (
              value &&
              field.kind !== 'data' && (
                <div key={field.key} className={isWide ? 'col-span-2' : undefined}>
                  <dt className="text-muted-foreground text-xs">{field.label}</dt>
                  <dd className="whitespace-pre-line break-words">{value}</dd>
                </div>
              )
            )
          })}
        </dl>
      </DialogBody>
    </Dialog>
  )
}
