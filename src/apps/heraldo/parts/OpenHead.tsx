/*
 * Shows the name and status of what is being edited, with buttons to save it and to put it online
 * or take it offline. All of them go through the one save that the caller hands in, with or
 * without a new status.
 */
import { CirclePause, Globe, Save } from 'lucide-react'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { openStatus } from '../forms/forms.ts'
import { useMarketing } from './useMarketing.ts'

interface OpenHeadProps {
  name: string
  status: string
  hasChanges: boolean
  /** Whether nothing is missing that visitors need. */
  isReady: boolean
  /** A text that nobody has written yet: "What you offer, in one line". */
  sample?: string
  /** Keeps what was changed, and the status where one is given. */
  save: (status?: 'published' | 'paused') => Promise<void>
}

/** Above a form or page that visitors see: how it stands, and what changes that. */
export function OpenHead({ name, status, hasChanges, isReady, sample, save }: OpenHeadProps) {
  const { canEdit } = useMarketing()
  // The order counts: the last command gets the filled button, so that is the change of status,
  // and Save is outlined. Readers who can't edit get an empty list, not an early return, because
  // the hook below must run on every render.
  const commands: Command[] = canEdit
    ? [
        {
          id: 'open.save',
          label: 'Save',
          icon: Save,
          shortcut: '⌘S',
          available: hasChanges,
          // Without a status, so saving a page that is online leaves it online.
          run: () => save(),
        },
        status === 'published'
          ? {
              id: 'open.pause',
              label: 'Take offline',
              icon: CirclePause,
              run: () => save('paused'),
            }
          : {
              id: 'open.publish',
              label: 'Put online',
              icon: Globe,
              available: isReady,
              run: async () => {
                const question = {
                  title: 'Put it online with sample texts?',
                  description: `It still says “${sample}”.`,
                  confirmLabel: 'Put online',
                }
                // Without a sample it goes online at once. With one, the question quotes it, and a
                // no ends here with nothing saved.
                if (!sample || (await confirm(question))) await save('published')
              },
            },
      ]
    : []
  useCommands(commands)
  const { label, tone } = openStatus(status)
  return (
    <>
      <OwnTitle>
        {name}
        <StatusBadge tone={tone} className="ml-3 font-normal text-xs">
          {label}
        </StatusBadge>
      </OwnTitle>
      <Toolbar className="justify-end">
        {commands.map((command, place) => (
          <CommandButton
            key={command.id}
            command={command}
            variant={place === commands.length - 1 ? 'default' : 'outline'}
          />
        ))}
      </Toolbar>
    </>
  )
}
