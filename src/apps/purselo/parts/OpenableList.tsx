import type { ReactNode } from 'react'

interface OpenableListProps {
  /** Left out where something above says it already. */
  title?: string
  /** Said where there is nothing. */
  none?: string
  items: readonly { id: string; label: string; aside?: ReactNode; open: () => void }[]
}

/** Records that belong to another one, each a press away. */
export const OpenableList = ({ title, none, items }: OpenableListProps) => (
  <section className="flex flex-col gap-1">
    {title && <h3 className="font-medium">{title}</h3>}
    {items.length === 0 && <p className="text-muted-foreground">{none}</p>}
    <ul>
      {items.map(({ id, label, aside, open }) => (
        <li key={id}>
          <button
            type="button"
            onClick={open}
            className="-mx-2 flex w-[calc(100%+1rem)] items-center gap-3 rounded-md px-2 py-1.5 text-left hover:bg-accent"
          >
            <span className="min-w-0 flex-1 truncate">{label}</span>
            <span className="max-w-[50%] truncate text-muted-foreground text-xs">{aside}</span>
          </button>
        </li>
      ))}
    </ul>
  </section>
)
