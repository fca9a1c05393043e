import { Plus } from 'lucide-react'
import { Fragment, type ReactNode, useState } from 'react'
import { Button } from './Button.tsx'

interface AddedRowsProps<Item> {
  items: readonly Item[]
  /** What a row is, on the button that adds one: "Condition". */
  noun: string
  newItem: () => Item
  onChange: (items: Item[]) => void
  children: (item: Item, change: (item: Item) => void, remove: () => void) => ReactNode
}

/** Rows of a form that people add and take out. */
export function AddedRows<Item>({
  items,
  noun,
  newItem,
  onChange,
  children,
}: AddedRowsProps<Item>) {
  // A row that goes must not leave its typed text to the next one.
  const [keys, setKeys] = useState(() => items.map(() => crypto.randomUUID()))
  return (
    <div className="flex flex-col gap-2">
      {items.map((item, i) => (
        <Fragment key={keys[i]}>
          {children(
            item,
            (next) => onChange(items.with(i, next)),
            () => {
              setKeys(keys.toSpliced(i, 1))
              onChange(items.toSpliced(i, 1))
            },
          )}
        </Fragment>
      ))}
      <Button
        variant="outline"
        size="sm"
        className="w-fit"
        onClick={() => {
          setKeys([...keys, crypto.randomUUID()])
          onChange([...items, newItem()])
        }}
      >
        <Plus aria-hidden />
        {noun}
      </Button>
    </div>
  )
}
