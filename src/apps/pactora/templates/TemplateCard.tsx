/*
 * Draws one template in two shapes, a card for a grid and a row for a list. Both take the same
 * props, so a caller can put one in place of the other. Neither holds state of its own: what they
 * show comes from the template, and a click leaves through onOpen or through one of the commands.
 * In both, the open button is stretched over the whole surface, and the menu comes later in the
 * markup with a position of its own, so that it stays on top and can be clicked.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { useNotation } from '#core/ui/notation.ts'
import { dayOf } from '#lib/day.ts'
import { readList } from '#lib/read.ts'
import { typeLabel } from '../parts/looks.tsx'
import { TypeIcon } from '../parts/TypeIcon.tsx'
import type { ContractTemplate } from '../records/templates.ts'

/**
 * Leaves the "s" off for exactly 1, so 0 gives "0 uses", 1 gives "1 use" and 3 gives "3 uses". It
 * suits only words whose plural is a plain "s".
 */
const counted = (count: number, one: string) => `${count} ${one}${count === 1 ? '' : 's'}`

interface TemplateCardProps {
  template: ContractTemplate
  /**
   * Undefined when the template has no category or its category is not among the loaded ones.
   */
  category: string | undefined
  onOpen: () => void
  commands: Command[]
}

/** The same as one line of a list, with the day of its last change. */
export function TemplateRow({ template, category, onOpen, commands }: TemplateCardProps) {
  const { shortDay } = useNotation()
  const { name, description, contract_type, is_active, usage_count, version, updated_at } = template
  // The filter takes out a missing category before the join, so a template without one shows just
  // its type label and no dangling dot.
  const kind = [typeLabel(contract_type), category].filter(Boolean).join(' · ')
  // The outer div has to stay relative, as the button's after layer fills the nearest positioned
  // ancestor and so makes the whole row clickable.
  return (
    <div
      className={cn(
        'relative flex items-center gap-3 px-3 py-2 hover:bg-accent/50',
        !is_active && 'opacity-60',
      )}
    >
      <TypeIcon type={contract_type} />
      <div className="min-w-0 flex-1">
        <button
          type="button"
          onClick={onOpen}
          className="block max-w-full truncate text-left font-medium after:absolute after:inset-0"
        >
          {name}
        </button>
        <p className="truncate text-muted-foreground text-xs">
          {[kind, description].filter(Boolean).join(' — ')}
        </p>
      </div>
      {!is_active && <Badge>Inactive</Badge>}
      <p className="flex shrink-0 gap-4 text-muted-foreground text-xs tabular-nums max-md:hidden">
        <span>{readList(template.variables).length} vars</span>
        <span>{usage_count} uses</span>
        <span>v{version}</span>
        <span className="w-14 text-right">{shortDay(dayOf(new Date(updated_at)))}</span>
      </p>
      <CommandMenu commands={commands} label={`Actions for ${name}`} className="relative" />
    </div>
  )
}

export function TemplateCard({ template, category, onOpen, commands }: TemplateCardProps) {
  const { name, description, contract_type, is_active, usage_count, version } = template
  const variables = readList(template.variables).length
  // The button is empty and lies over the card, so its aria-label is the only name it has. In the
  // title row, pr-8 keeps long names from running under the menu in the corner.
  return (
    <Card
      interactive
      className={cn('relative flex h-full flex-col gap-2', !is_active && 'opacity-60')}
    >
      <div className="flex items-start gap-2.5 pr-8">
        <TypeIcon type={contract_type} className="mt-0.5" />
        <div className="min-w-0">
          <p className="truncate font-medium">{name}</p>
          <p className="truncate text-muted-foreground text-xs">
            {[typeLabel(contract_type), category].filter(Boolean).join(' · ')}
          </p>
        </div>
      </div>
      {description && <p className="line-clamp-2 text-muted-foreground">{description}</p>}
      <p className="mt-auto flex items-center gap-2 pt-1 text-muted-foreground text-xs">
        {[counted(variables, 'var'), counted(usage_count, 'use'), `v${version}`].join(' · ')}
        {!is_active && <Badge>Inactive</Badge>}
      </p>
      <button
        type="button"
        aria-label={`Open ${name}`}
        className="absolute inset-0 rounded-lg"
        onClick={onOpen}
      />
      <CommandMenu
        commands={commands}
        label={`Actions for ${name}`}
        className="absolute top-3 right-3"
      />
    </Card>
  )
}
