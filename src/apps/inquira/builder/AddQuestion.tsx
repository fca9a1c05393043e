/*
 * Offers the question types in a menu, under headings that follow the order of the groups here. A
 * press hands the type's name to onAdd, and the caller decides where the new question goes.
 */
import { Plus } from 'lucide-react'
import type { ReactElement } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuGroup, MenuItem } from '#core/ui/Menu.tsx'
import { questionTypes, type TypeGroup } from '#lib/forms/questionTypes.ts'
import { TypeTile } from '../parts/TypeTile.tsx'

/**
 * A type appears only if its group is listed here, so a new TypeGroup needs a line of its own
 * before its types can be added.
 */
const groups: readonly [TypeGroup, string][] = [
  ['text', 'Text'],
  ['choice', 'Choice'],
  ['scales', 'Scales'],
  ['contact', 'Contact'],
  ['other', 'Other'],
  ['screens', 'Screens'],
]

interface AddQuestionProps {
  onAdd: (type: string) => void
  trigger?: ReactElement
}

/**
 * One element shared by all menus that bring no trigger of their own. It holds no state, so
 * sharing it does no harm.
 */
const usual = (
  <Button variant="outline" size="sm" className="w-full">
    <Plus aria-hidden /> Add question
  </Button>
)

/** Every kind of question and screen. */
export function AddQuestion({ onAdd, trigger = usual }: AddQuestionProps) {
  return (
    <DropdownMenu trigger={trigger} className="max-h-[min(30rem,var(--available-height))] w-56">
      {groups.map(([group, title]) => (
        <MenuGroup key={group} label={title}>
          {questionTypes
            .filter((each) => each.group === group)
            .map(({ type, label }) => (
              <MenuItem key={type} onClick={() => onAdd(type)}>
                <span className="flex items-center gap-2.5">
                  <TypeTile type={type} />
                  {label}
                </span>
              </MenuItem>
            ))}
        </MenuGroup>
      ))}
    </DropdownMenu>
  )
}
