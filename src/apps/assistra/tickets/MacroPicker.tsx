/*
 * Offers the macros in a searched popover and hands the chosen one to onRunMacro. PickerList does
 * the opening, searching and choosing; what is given here is how to match and how to draw a macro.
 * A row shows its colour, name, description, one label for each action that readActions yields,
 * and the texts that textsIn finds in them. With no macros the component gives false, so not even
 * the button appears.
 */
import { ArrowRight, Zap } from 'lucide-react'
import { readActions, textsIn } from '#lib/support/actions.ts'
import { colorOf } from '../parts/looks.ts'
import type { Macro } from '../records/replyTools.ts'
import { MacroActionLabel } from './MacroActionLabel.tsx'
import { PickerList } from './PickerList.tsx'

const findMacros = (macros: readonly Macro[], search: string) => {
  // Both sides are lower-cased, so "REF" finds "Refund order". An empty search is contained in
  // each name, so the whole list comes back, in its own order.
  const text = search.toLowerCase()
  // One hit in either the name or the description is enough. A missing description counts as no
  // match instead of throwing.
  return macros.filter(({ name, description }) =>
    [name, description].some((each) => each?.toLowerCase().includes(text)),
  )
}

interface MacroPickerProps {
  macros: readonly Macro[]
  /**
   * PickerList has already closed its popover when this runs, and what it returns is not used.
   */
  onRunMacro: (macro: Macro) => unknown
}

/** Does several things to the ticket at one press. */
export const MacroPicker = ({ macros, onRunMacro }: MacroPickerProps) =>
  macros.length > 0 && (
    <PickerList
      icon={Zap}
      label="Macros"
      placeholder="Search macros..."
      items={macros}
      find={findMacros}
      empty={() => 'No macros found'}
      renderItem={({ name, description, color, actions }) => (
        <span className="flex gap-2.5">
          <span
            className="grid size-7 shrink-0 place-items-center rounded-md text-white"
            style={{ background: colorOf(color) }}
          >
            <Zap aria-hidden className="size-4" />
          </span>
          <span className="min-w-0 flex-1">
            <span className="flex items-center gap-1 font-medium">
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <ArrowRight
                aria-hidden
                className="size-3.5 opacity-0 group-hover/item:opacity-100 group-focus-visible/item:opacity-100"
              />
            </span>
            {description && (
              <span className="block truncate text-muted-foreground text-xs">{description}</span>
            )}
            <span className="mt-0.5 flex flex-wrap gap-x-2.5">
              {readActions(actions).map((action, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the actions keep their order.
                <MacroActionLabel key={i} action={action} />
              ))}
            </span>
            {textsIn(readActions(actions)).map((text) => (
              <span
                key={text}
                dir="auto"
                className="mt-1 block whitespace-pre-line border-l-2 pl-2 text-xs"
              >
                {text}
              </span>
            ))}
          </span>
        </span>
      )}
      onChoose={onRunMacro}
    />
  )
