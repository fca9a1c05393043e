import { Plus, UserPlus } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { type DocumentRecipient, roleLabel } from './recipients.ts'

interface RecipientChipsProps {
  recipients: readonly DocumentRecipient[]
  /** Who fills the fields that are placed next. */
  selectedId: string | undefined
  onSelect: (id: string) => void
  onManage: () => void
}

export const RecipientBadge = ({ name, color }: Pick<DocumentRecipient, 'name' | 'color'>) => (
  <span
    aria-hidden
    className="grid size-5 shrink-0 place-items-center rounded-full font-semibold text-2xs text-white"
    style={{ backgroundColor: color }}
  >
    {[...name][0]?.toUpperCase()}
  </span>
)

export function RecipientChips({
  recipients,
  selectedId,
  onSelect,
  onManage,
}: RecipientChipsProps) {
  if (recipients.length === 0) {
    return (
      <button
        type="button"
        onClick={onManage}
        className="flex w-full items-center gap-2.5 rounded-lg border border-input border-dashed px-3 py-2 text-left hover:bg-accent"
      >
        <UserPlus aria-hidden className="size-4 text-muted-foreground" />
        <span>
          <span className="block font-medium">Add recipients</span>
          <span className="block text-muted-foreground text-xs">Assign fields to signers</span>
        </span>
      </button>
    )
  }
  return (
    <fieldset aria-label="Fields are for" className="flex flex-wrap items-center gap-1.5">
      {recipients.map(({ id, name, role, color }) => (
        <Tooltip key={id} content={`${name} · ${role ? roleLabel(role) : 'Signer'}`}>
          <button
            type="button"
            aria-pressed={id === selectedId}
            onClick={() => onSelect(id)}
            className={cn(
              'flex h-7 items-center gap-1.5 rounded-full border pr-2.5 pl-1 text-xs transition-opacity',
              id === selectedId ? 'font-medium' : 'opacity-75 hover:opacity-100',
            )}
            style={id === selectedId ? { borderColor: color, boxShadow: `0 0 0 1px ${color}` } : {}}
          >
            <RecipientBadge name={name} color={color} />
            <span className="max-w-20 truncate">{name.trim().split(/\s+/)[0]}</span>
          </button>
        </Tooltip>
      ))}
      <Tooltip content="Add recipient">
        <button
          type="button"
          aria-label="Add recipient"
          onClick={onManage}
          className="grid size-7 place-items-center rounded-full border border-input border-dashed text-muted-foreground hover:bg-accent hover:text-foreground"
        >
          <Plus aria-hidden className="size-3.5" />
        </button>
      </Tooltip>
    </fieldset>
  )
}
