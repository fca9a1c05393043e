import { useQuery } from '@tanstack/react-query'
import { Command } from 'cmdk'
import { BookMarked, Pencil, Plus, Users } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { PromptDialog } from './PromptDialog.tsx'
import { type SavedPrompt, savedPrompts } from './savedPrompts.ts'

interface PromptPickerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  workspaceId: string
  /** What stands in the composer, which may become a prompt. */
  draft: string
  onPick: (prompt: SavedPrompt) => void
}

const itemClass =
  'flex min-h-8 cursor-default select-none items-center gap-2 rounded-md px-2 data-[selected=true]:bg-accent'

/** The prompts that are kept for reuse. */
export function PromptPicker({
  open,
  onOpenChange,
  workspaceId,
  draft,
  onPick,
}: PromptPickerProps) {
  const { user } = useAuth()
  const { data = [], isLoading } = useQuery({ ...savedPrompts(workspaceId), enabled: open })
  const [edited, setEdited] = useState<{ prompt?: SavedPrompt }>()
  const edit = (prompt?: SavedPrompt) => {
    onOpenChange(false)
    setEdited({ prompt })
  }
  return (
    <>
      <Popover
        open={open}
        onOpenChange={onOpenChange}
        side="top"
        className="w-80 p-1"
        trigger={
          <IconButton
            icon={BookMarked}
            size="icon-sm"
            label="Saved prompts"
            className="text-muted-foreground"
          />
        }
      >
        <Command label="Saved prompts" loop>
          <Command.Input
            autoFocus
            placeholder="Find a prompt…"
            className="h-8 w-full bg-transparent px-2 outline-none placeholder:text-muted-foreground"
          />
          <Command.List className="max-h-64 overflow-y-auto">
            <Command.Empty className="px-2 py-3 text-muted-foreground">
              {isLoading
                ? 'Loading prompts…'
                : data.length === 0
                  ? 'Prompts that you keep are offered here.'
                  : 'No prompt is called that.'}
            </Command.Empty>
            {data.map((prompt) => (
              <Command.Item
                key={prompt.id}
                value={prompt.id}
                keywords={[prompt.title, prompt.body]}
                onSelect={() => onPick(prompt)}
                className={itemClass}
              >
                <span className="min-w-0 flex-1 truncate" title={prompt.body}>
                  {prompt.title}
                </span>
                {prompt.shared && (
                  <Users aria-label="Shared" className="size-3.5 text-muted-foreground" />
                )}
                {prompt.user_id === user?.id && (
                  <IconButton
                    icon={Pencil}
                    size="icon-sm"
                    label={`Edit ${prompt.title}`}
                    className="size-6 text-muted-foreground"
                    onClick={(event) => {
                      event.stopPropagation()
                      edit(prompt)
                    }}
                  />
                )}
              </Command.Item>
            ))}
            <Command.Item
              forceMount
              value="new"
              onSelect={() => edit()}
              className={`${itemClass} text-muted-foreground`}
            >
              <Plus aria-hidden className="size-4" />
              {draft.trim() ? 'Keep what I wrote as a prompt…' : 'New prompt…'}
            </Command.Item>
          </Command.List>
        </Command>
      </Popover>
      {edited && (
        <PromptDialog
          prompt={edited.prompt}
          body={draft}
          workspaceId={workspaceId}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
