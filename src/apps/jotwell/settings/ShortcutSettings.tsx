import { RotateCcw } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import {
  actionGroups,
  type EditorAction,
  editorActions,
} from '#core/richText/keys/editorActions.ts'
import {
  findKeyProblem,
  isSameKeys,
  pressedKeys,
  type ShortcutConfig,
  writeKeys,
} from '#core/richText/keys/shortcuts.ts'
import { useEditorShortcuts } from '#core/richText/keys/useEditorShortcuts.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { isMacPlatform } from '#core/ui/platform.ts'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'

type Shortcuts = ReturnType<typeof useEditorShortcuts>

/** Every key of the editor, to be pressed anew. */
export default function ShortcutSettings() {
  const shortcuts = useEditorShortcuts()
  const isChanged = editorActions.some(({ id }) => shortcuts.isCustomized(id))
  if (shortcuts.isLoading) return <ListSkeleton items={8} showAvatar={false} />
  return (
    <div>
      {actionGroups.map(({ label, actions }) => (
        <SettingList key={label} title={label}>
          {actions.map((action) => (
            <ShortcutRow key={action.id} action={action} shortcuts={shortcuts} />
          ))}
        </SettingList>
      ))}
      <div className="mt-4 flex justify-end">
        <Button
          variant="outline"
          disabled={!isChanged || shortcuts.isSaving}
          onClick={() => shortcuts.resetAllShortcuts()}
        >
          Reset all
        </Button>
      </div>
    </div>
  )
}

function takenBy(keys: ShortcutConfig, id: string, all: Shortcuts['allShortcuts']) {
  const other = editorActions.find((each) => each.id !== id && isSameKeys(all[each.id]!, keys))
  return other && `“${other.action.label}” has these keys.`
}

interface ShortcutRowProps {
  action: EditorAction
  shortcuts: Shortcuts
}

function ShortcutRow({ action: { id, action }, shortcuts }: ShortcutRowProps) {
  const [isListening, setListening] = useState(false)
  const [problem, setProblem] = useState<string>()
  const { allShortcuts } = shortcuts
  const { label, icon: Icon } = action

  const stop = () => {
    setListening(false)
    setProblem(undefined)
  }
  const take = (event: KeyboardEvent) => {
    if (!isListening) return
    // Tab leads on, as everywhere.
    if (event.key === 'Tab') return
    event.preventDefault()
    event.stopPropagation()
    if (event.key === 'Escape') return stop()
    const pressed = pressedKeys(event.nativeEvent, isMacPlatform())
    if (!pressed) return
    const found = findKeyProblem(pressed) ?? takenBy(pressed, id, allShortcuts)
    setProblem(found)
    if (found) return
    stop()
    void shortcuts.updateShortcut(id, pressed)
  }

  return (
    <div className="flex min-h-12 items-center gap-3">
      <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        {label}
        {problem && (
          <span role="alert" className="block text-destructive text-xs">
            {problem}
          </span>
        )}
      </span>
      {shortcuts.isCustomized(id) && (
        <IconButton
          icon={RotateCcw}
          size="icon-sm"
          label={`Reset ${label}`}
          disabled={shortcuts.isSaving}
          onClick={() => shortcuts.resetShortcut(id)}
        />
      )}
      <Button
        variant="outline"
        size="sm"
        aria-pressed={isListening}
        onClick={() => setListening(true)}
        onKeyDown={take}
        onBlur={stop}
        className={cn('min-w-28 font-normal', isListening && 'border-ring text-muted-foreground')}
      >
        <span className="sr-only">Change the keys of {label}</span>
        {isListening ? 'Press keys…' : <Kbd keys={writeKeys(allShortcuts[id]!)} />}
      </Button>
    </div>
  )
}
