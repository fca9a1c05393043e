import { MessageSquare } from 'lucide-react'
import { type RefCallback, useEffect, useRef, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { shadeOf } from '#core/ui/shades.ts'
import { findOption, type LinkedTables } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { readList } from '#lib/read.ts'
import { cellTypeOf } from '../../grid/cellTypes.ts'
import { CellDiscussion, focusComment } from './CellDiscussion.tsx'

interface RowDetailFieldProps {
  property: PropertyRecord
  row: RowRecord
  value: unknown
  linked: LinkedTables
  canEdit: boolean
  isFocused: boolean
  hasComment: boolean
  onChange: (value: unknown) => void
  onFocus: () => void
  /** Given what takes the focus for this field. */
  fieldRef: RefCallback<HTMLElement>
}

const isComputed = ({ type }: PropertyRecord) =>
  type === 'formula' || type === 'rollup' || type === 'attachment'

/** A value as it rests: choices as chips, everything else as its text. */
function Value({
  property,
  value,
  linked,
}: Pick<RowDetailFieldProps, 'property' | 'value' | 'linked'>) {
  if (!/select$/.test(property.type)) return cellText(property, value, linked) || 'Empty'
  const options = (property.type === 'select' ? [value] : readList(value)).flatMap(
    (id) => findOption(property, id) ?? [],
  )
  if (!options.length) return 'Empty'
  return options.map(({ id, name, color }) => (
    <span
      key={id}
      style={{ background: `color-mix(in oklab, ${shadeOf(color)} 22%, transparent)` }}
      className="truncate rounded-sm px-1.5 py-0.5 text-foreground text-xs"
    >
      {name}
    </span>
  ))
}

/** One column of the row: its name, its editor and what people say about the cell. */
export function RowDetailField(props: RowDetailFieldProps) {
  const { property, row, isFocused, hasComment, onFocus } = props
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notices where the focus went.
    <div onFocus={onFocus} className="flex flex-col gap-1">
      <div className="flex h-6 items-center gap-1">
        <span
          className={cn('flex-1 truncate text-muted-foreground', isFocused && 'text-foreground')}
        >
          {property.name}
        </span>
        <Popover
          align="end"
          initialFocus={focusComment}
          className="w-80"
          trigger={
            <IconButton
              icon={MessageSquare}
              size="icon-sm"
              label={`Comments on ${property.name}`}
              className={hasComment ? 'text-primary' : 'text-muted-foreground'}
            />
          }
        >
          <CellDiscussion
            databaseId={row.database_id}
            rowId={row.id}
            propertyId={property.id}
            className="max-h-96"
          />
        </Popover>
      </div>
      <Editor {...props} />
    </div>
  )
}

function Editor({
  property,
  row,
  value,
  linked,
  canEdit,
  onChange,
  fieldRef,
}: RowDetailFieldProps) {
  const [isOpen, setOpen] = useState(false)
  const text =
    property.type === 'number'
      ? ownWriting.plainText(property, value)
      : cellText(property, value, linked)
  const { Panel } = cellTypeOf(property)

  if (!canEdit || isComputed(property)) {
    return (
      <p
        ref={fieldRef}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrows between fields stop here too.
        tabIndex={0}
        className="min-h-8 rounded-md bg-accent/50 px-2.5 py-1.5 wrap-anywhere"
      >
        <Value property={property} value={value} linked={linked} />
      </p>
    )
  }
  if (property.type === 'checkbox') {
    return (
      <span className="flex h-8 items-center">
        <Checkbox
          ref={fieldRef}
          aria-label={property.name}
          checked={value === true}
          onCheckedChange={onChange}
        />
      </span>
    )
  }
  if (Panel) {
    const panel = {
      property,
      row,
      value,
      linked,
      typed: '',
      onChange,
      onClose: () => setOpen(false),
      // Between fields people go with Tab.
      onMove: () => setOpen(false),
    }
    return (
      <Popover
        open={isOpen}
        onOpenChange={setOpen}
        trigger={
          <button
            ref={fieldRef}
            type="button"
            aria-label={`${property.name}: ${text || 'empty'}`}
            className={cn(
              controlClass,
              'flex min-h-8 flex-wrap items-center gap-1 px-2.5 py-1 text-left',
              !text && 'text-muted-foreground',
            )}
          >
            <Value property={property} value={value} linked={linked} />
          </button>
        }
      >
        <Panel {...panel} />
      </Popover>
    )
  }
  return <WrittenField {...{ property, value, text, onChange, fieldRef }} />
}

function WrittenField({
  property,
  value,
  text,
  onChange,
  fieldRef,
}: Pick<RowDetailFieldProps, 'property' | 'value' | 'onChange' | 'fieldRef'> & { text: string }) {
  const [typed, setTyped] = useState<string>()
  const read = typed === undefined ? value : ownWriting.read(property, typed)
  const leave = () => {
    if (typed === undefined || read === undefined) return
    setTyped(undefined)
    if (typed !== text) onChange(read)
  }
  // The row may go, or the panel close, while somebody types.
  const latest = useRef(leave)
  latest.current = leave
  useEffect(() => () => latest.current(), [])
  return (
    <>
      <Textarea
        ref={fieldRef}
        rows={1}
        aria-label={property.name}
        aria-invalid={read === undefined || undefined}
        value={typed ?? text}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={leave}
        className="min-h-8"
      />
      {typed !== undefined && read === undefined && (
        <p role="alert" className="text-destructive text-xs">
          This column can’t hold that.
        </p>
      )}
    </>
  )
}
