import { Fragment, type RefObject } from 'react'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { offeredCommands } from '#core/ui/commands.ts'
import { MenuAt, MenuSeparator } from '#core/ui/Menu.tsx'
import { useBoard } from './boardContext.ts'

const forSelection = [
  ['cut', 'copyThese', 'paste'],
  ['duplicate', 'lock', 'group', 'ungroup'],
  ['front', 'back', 'convert', 'library'],
  ['copyPng', 'copySvg'],
  ['delete'],
]
const forBoard = [['paste'], ['think', 'chat', 'present'], ['png', 'svg', 'save', 'import']]

interface BoardContextMenuProps {
  at: { x: number; y: number }
  returnFocus: RefObject<HTMLElement | null>
  onClose: () => void
}

/** What can be done with the selection, or with the whole board, at the pointer. */
export function BoardContextMenu({ at, returnFocus, onClose }: BoardContextMenuProps) {
  const { selected } = useBoard()
  const offered = new Map(offeredCommands().map((command) => [command.id, command]))
  const groups = (selected.get().size ? forSelection : forBoard)
    .map((ids) => ids.flatMap((id) => offered.get(`board.${id}`) ?? []))
    .map((commands) => commands.filter(({ available }) => available !== false))
    .filter((commands) => commands.length > 0)
  return (
    <MenuAt
      open
      anchor={{ getBoundingClientRect: () => new DOMRect(at.x, at.y, 0, 0) }}
      align="start"
      returnFocus={returnFocus}
      onClose={onClose}
    >
      {groups.map((commands, i) => (
        <Fragment key={commands[0]!.id}>
          {i > 0 && <MenuSeparator />}
          {commands.map((command) => (
            <CommandItem key={command.id} command={command} />
          ))}
        </Fragment>
      ))}
    </MenuAt>
  )
}
