import { Toolbar } from '@base-ui/react/toolbar'
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { ChevronDown } from 'lucide-react'
import { type ComponentProps, Fragment } from 'react'
import { buttonClass } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Kbd } from '#core/ui/Kbd.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { alignments, blockStyles, isOffered } from './actions.ts'
import { useKeys } from './keys/userKeys.ts'
import type { TextAction, ToolbarItem } from './kit.ts'

interface TextToolbarProps {
  editor: Editor
  groups: readonly (readonly ToolbarItem[])[]
  className?: string
}

/** One row of a text's actions. Arrow keys move along it; Escape leads back to the text. */
export function TextToolbar({ editor, groups, className }: TextToolbarProps) {
  const shown = groups
    .map((group) => group.filter((item) => !('run' in item) || isOffered(item, editor)))
    .filter((group) => group.length > 0)
  return (
    <Toolbar.Root
      aria-label="Formatting"
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.defaultPrevented) return
        event.preventDefault()
        editor.commands.focus()
      }}
      className={cn('flex flex-wrap items-center gap-0.5', className)}
    >
      {shown.map((group, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: groups have no names and keep their order.
        <Fragment key={i}>
          {i > 0 && <Toolbar.Separator className="mx-1 h-4 w-px bg-border" />}
          {group.map((item) =>
            'run' in item ? (
              <ActionButton key={item.label} editor={editor} action={item} />
            ) : (
              <Control key={item.displayName ?? item.name} editor={editor} item={item} />
            ),
          )}
        </Fragment>
      ))}
    </Toolbar.Root>
  )
}

const Control = ({
  editor,
  item: Item,
}: {
  editor: Editor
  item: Exclude<ToolbarItem, TextAction>
}) => <Item editor={editor} />

const stateOf = (editor: Editor, { isActive, isAvailable }: TextAction) => ({
  isActive: isActive?.(editor) ?? false,
  isAvailable: isAvailable?.(editor) ?? true,
})

function ActionButton({ editor, action }: { editor: Editor; action: TextAction }) {
  const { label, icon: Icon } = action
  const shortcut = useKeys()(action)
  const { isActive, isAvailable } = useEditorState({
    editor,
    selector: () => stateOf(editor, action),
  })
  return (
    <Tooltip
      content={
        <span className="flex items-center gap-2">
          {label}
          {shortcut && <Kbd keys={shortcut} />}
        </span>
      }
    >
      <ToolbarButton
        aria-label={label}
        aria-pressed={action.isActive ? isActive : undefined}
        disabled={!isAvailable}
        onClick={() => action.run(editor)}
      >
        <Icon aria-hidden />
      </ToolbarButton>
    </Tooltip>
  )
}

/** A button among a toolbar's others, also for an app's own control. The text keeps its selection. */
export function ToolbarButton({
  className,
  onMouseDown = (event) => event.preventDefault(),
  ...props
}: ComponentProps<typeof Toolbar.Button>) {
  return (
    <Toolbar.Button
      {...props}
      onMouseDown={onMouseDown}
      className={cn(
        buttonClass('ghost', 'icon-sm'),
        'data-disabled:opacity-40 aria-pressed:bg-primary-tint aria-pressed:text-primary',
        className as string,
      )}
    />
  )
}

/** Text or one of the headings. */
export function BlockStyle({ editor }: { editor: Editor }) {
  const current = useEditorState({
    editor,
    selector: () => blockStyles.findIndex(({ isActive }) => isActive?.(editor)),
  })
  return (
    <DropdownMenu
      trigger={
        <ToolbarButton aria-label="Text style" className="w-28 justify-between px-2">
          {blockStyles[current]?.label ?? 'Text'}
          <ChevronDown aria-hidden className="size-3.5 text-muted-foreground" />
        </ToolbarButton>
      }
    >
      <ActionItems editor={editor} actions={blockStyles} />
    </DropdownMenu>
  )
}

export function Alignment({ editor }: { editor: Editor }) {
  const current = useEditorState({
    editor,
    selector: () => alignments.findIndex(({ isActive }) => isActive?.(editor)),
  })
  const Icon = (alignments[current] ?? alignments[0]!).icon
  return (
    <DropdownMenu
      trigger={
        <ToolbarButton aria-label="Alignment">
          <Icon aria-hidden />
        </ToolbarButton>
      }
    >
      <ActionItems editor={editor} actions={alignments} />
    </DropdownMenu>
  )
}

/** Actions as the items of a menu. */
export function ActionItems({
  editor,
  actions,
}: {
  editor: Editor
  actions: readonly TextAction[]
}) {
  const keysOf = useKeys()
  return actions
    .filter((action) => isOffered(action, editor))
    .map((action) => (
      <MenuItem
        key={action.label}
        icon={action.icon}
        shortcut={keysOf(action)}
        disabled={!stateOf(editor, action).isAvailable}
        onClick={() => action.run(editor)}
      >
        {action.label}
      </MenuItem>
    ))
}
