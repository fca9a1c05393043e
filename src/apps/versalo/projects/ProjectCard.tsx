/*
 * Draws a project as a card with its status, languages, size, progress and deadline, and a menu of
 * commands. The caller supplies the figures and the commands; the card itself only works out
 * whether the project is late. A click on the card opens the project through the frame.
 */
import { CalendarDays, Ellipsis } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { type Day, localToday } from '#lib/day.ts'
import { getLanguageName } from '#lib/localisation/languages.ts'
import { plural } from '#lib/text.ts'
import { StatusBar, sizeOf } from '../parts/ProgressParts.tsx'
import type { Progress } from '../records/files.ts'
import { type Project, projectStatuses } from '../records/projects.ts'

interface ProjectCardProps {
  project: Project
  /**
   * Zero replaces the size with "No files yet" and hides the percentage.
   */
  fileCount: number
  progress: Progress
  /**
   * Shown in the given order, with the id as React key, so ids must differ within one card.
   */
  commands: Command[]
}

export function ProjectCard({ project, fileCount, progress, commands }: ProjectCardProps) {
  const { open } = useFrame()
  const { day } = useNotation()
  const { id, name, description, source_language, target_languages, deadline, status } = project
  // The mark only quiets the type checker: a status without an entry in projectStatuses would fail
  // below, where the tone is read.
  const look = projectStatuses[status]!
  // The comparison is strict, so a project due today isn't late yet. Delivered and archived
  // projects don't become late.
  const isLate =
    deadline !== null && deadline < localToday() && !['delivered', 'archived'].includes(status)
  // The name's button stretches an invisible layer over the card, which needs the card to be
  // positioned as relative. The menu button is relative too and comes later, so it lies above that
  // layer; without this, a click on it would open the project. The automatic top margin keeps
  // progress at the bottom when cards in a row share a height.
  return (
    <Card interactive className="relative flex h-full flex-col gap-2">
      <div className="flex items-start gap-2">
        <h2 className="min-w-0 flex-1 truncate font-medium">
          {/* The whole card opens it. */}
          <button
            type="button"
            className="max-w-full truncate after:absolute after:inset-0"
            onClick={() => open(`projects/${id}`)}
          >
            {name}
          </button>
        </h2>
        <Badge tone={look.tone}>{look.label}</Badge>
        <DropdownMenu
          align="end"
          trigger={
            <IconButton
              icon={Ellipsis}
              size="icon-sm"
              label={`More about ${name}`}
              className="relative -my-1 -mr-1.5"
            />
          }
        >
          {commands.map((command) => (
            <CommandItem key={command.id} command={command} />
          ))}
        </DropdownMenu>
      </div>
      {description && <p className="line-clamp-2 text-muted-foreground">{description}</p>}
      <p
        className="truncate text-muted-foreground"
        title={target_languages.map(getLanguageName).join(', ')}
      >
        {getLanguageName(source_language)} → {target_languages.map(getLanguageName).join(', ')}
      </p>
      <div className="mt-auto flex flex-col gap-1.5 pt-1">
        <div className="flex items-center justify-between gap-2 text-muted-foreground text-xs">
          <span className="truncate">
            {fileCount ? `${plural(fileCount, 'file')}, ${sizeOf(progress)}` : 'No files yet'}
          </span>
          {fileCount > 0 && <span className="text-foreground tabular-nums">{progress.done}%</span>}
        </div>
        <StatusBar progress={progress} />
        {deadline && (
          <p
            className={`flex items-center gap-1 text-xs ${isLate ? 'text-destructive' : 'text-muted-foreground'}`}
          >
            <CalendarDays aria-hidden className="size-3.5" /> {isLate ? 'Was due' : 'Due'}{' '}
            {day(deadline as Day)}
          </p>
        )}
      </div>
    </Card>
  )
}
