/*
 * Shows one approval chain: whether it is in force, its steps in order and the conditions that set
 * it off. Steps and conditions are stored in a raw form, so they go through readSteps and
 * readTriggers before anything is drawn. The card keeps no state of its own; switching, editing
 * and deleting are handed to the callbacks, and which callbacks are given decides which controls
 * appear.
 */
import { Ellipsis, Pencil, Route, Trash2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Switch } from '#core/ui/Switch.tsx'
import { writeMoney } from '#lib/notation.ts'
import { typeLabel } from '../parts/looks.tsx'
import { useContractFigures } from '../records/figures.ts'
import { type ApprovalChain, readSteps, readTriggers } from './chains.ts'

/**
 * Without onToggle the switch gives way to an 'Off' badge, shown just for a chain that isn't in
 * force.
 */
interface ApprovalChainCardProps {
  chain: ApprovalChain
  /** Missing for readers who may only look. */
  onToggle?: (id: string, isActive: boolean) => void
  /**
   * Sits in the same menu as Delete, and that menu is drawn only when onDelete is given, so the
   * two have to be passed together. It gets no id, so the caller binds the chain itself.
   */
  onEdit?: () => void
  /**
   * Called straight from the menu item with the id of the chain, so asking for confirmation is up
   * to the caller.
   */
  onDelete?: (id: string) => void
}

export function ApprovalChainCard({ chain, onToggle, onEdit, onDelete }: ApprovalChainCardProps) {
  const { notation, date } = useNotation()
  // Needed here just for the currency of the least value. Until the figures arrive, or if they
  // don't, the amount is written in USD.
  const { data: figures } = useContractFigures()
  const { id, name, description, is_active, created_at } = chain
  // An empty list is allowed and shows 'No steps configured'. The place in the list is the step's
  // number: the first is drawn as 1, and a line precedes each step but the first, so three steps
  // have two lines.
  const steps = readSteps(chain.steps)
  // An empty list of types and a threshold of 0 both stand for no condition, and neither gets a
  // badge.
  const { contract_types, min_value, min_risk_score } = readTriggers(chain.trigger_rules)
  // Each entry is a text or false, and the filter drops the false ones. A chain with no types, a
  // min_value of 5000 and a min_risk_score of 0 keeps one entry, the value. Comparing with false,
  // and not testing for truth, matches what the conditions yield, since each is a comparison and
  // gives false and never 0.
  const triggers = [
    contract_types.length > 0 && `Types: ${contract_types.map(typeLabel).join(', ')}`,
    min_value > 0 &&
      `Value ≥ ${writeMoney(min_value, figures?.currency ?? 'USD', notation, { least: 0 })}`,
    min_risk_score > 0 && `Risk ≥ ${min_risk_score}`,
  ].filter((text) => text !== false)

  // Colours follow is_active throughout, so a chain that is off keeps its steps readable but
  // muted. A step whose approval_type is 'all' needs everyone on it; any other value is shown as
  // 'Any one'.
  return (
    <Card className="flex h-full flex-col gap-4">
      <header className="flex items-start gap-3">
        <span
          className={cn(
            'flex size-8 shrink-0 items-center justify-center rounded-md',
            is_active ? 'bg-primary-tint text-primary' : 'bg-accent text-muted-foreground',
          )}
        >
          <Route aria-hidden className="size-4" />
        </span>
        <div className="min-w-0 flex-1">
          <h2 className="wrap-anywhere font-medium">{name}</h2>
          {description && <p className="wrap-anywhere text-muted-foreground">{description}</p>}
        </div>
        {onToggle ? (
          <Switch
            aria-label={`${name} is in force`}
            checked={is_active}
            onCheckedChange={(next) => onToggle(id, next)}
            className="mt-1"
          />
        ) : (
          !is_active && <Badge tone="outline">Off</Badge>
        )}
        {onDelete && (
          <DropdownMenu
            align="end"
            trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`More for ${name}`} />}
          >
            <MenuItem icon={Pencil} onClick={onEdit}>
              Edit
            </MenuItem>
            <MenuItem icon={Trash2} destructive onClick={() => onDelete(id)}>
              Delete
            </MenuItem>
          </DropdownMenu>
        )}
      </header>
      {steps.length === 0 ? (
        <p className="text-muted-foreground italic">No steps configured</p>
      ) : (
        <ol className="fade-sides flex overflow-x-auto pb-1">
          {steps.map(({ approval_type, approver_ids }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: steps are told apart by their place.
            <li key={i} className="flex shrink-0 items-start">
              {i > 0 && (
                <span
                  aria-hidden
                  className={cn('mt-3.5 h-px w-6', is_active ? 'bg-primary' : 'bg-border')}
                />
              )}
              <div className="flex w-24 flex-col items-center text-center text-xs">
                <span
                  className={cn(
                    'flex size-7 items-center justify-center rounded-full font-medium',
                    is_active ? 'bg-primary-fill text-white' : 'bg-accent text-muted-foreground',
                  )}
                >
                  {i + 1}
                </span>
                <span className="mt-1">{approval_type === 'all' ? 'All approve' : 'Any one'}</span>
                <span className="text-muted-foreground">
                  {approver_ids.length} approver{approver_ids.length === 1 ? '' : 's'}
                </span>
              </div>
            </li>
          ))}
        </ol>
      )}
      {triggers.length > 0 && (
        <div className="flex flex-wrap gap-1.5">
          {triggers.map((text) => (
            <Badge key={text} tone="outline">
              {text}
            </Badge>
          ))}
        </div>
      )}
      <p className="mt-auto text-muted-foreground text-xs">Created {date(created_at)}</p>
    </Card>
  )
}
