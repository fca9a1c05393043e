import { FileUp, FolderUp, Plus } from 'lucide-react'
import { motion } from 'motion/react'
import { Button } from '#core/ui/Button.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { writeShortDate } from '#core/ui/notation.ts'
import { PageIcon } from './PageIcon.tsx'
import type { Page } from './pageTree.ts'

interface WelcomeScreenProps {
  pages: readonly Page[]
  /** Nothing where the reader can't add pages. */
  onCreatePage?: () => unknown
  /** Chooses Markdown files to begin with. */
  onImport?: () => void
  /** The same for a folder with all that is in it. */
  onImportFolder?: () => void
  onOpenPage: (pageId: string) => void
}

const dateOf = (time: string) => writeShortDate(time)

export function WelcomeScreen({
  pages,
  onCreatePage,
  onImport,
  onImportFolder,
  onOpenPage,
}: WelcomeScreenProps) {
  const recent = pages
    .filter(({ deleted_at }) => !deleted_at)
    .sort((a, b) => b.updated_at.localeCompare(a.updated_at))
    .slice(0, 5)
  return (
    <div className="grid min-h-full grid-cols-[minmax(0,1fr)] place-items-center p-6 max-sm:px-3">
      <motion.section
        initial={{ opacity: 0, y: 16 }}
        animate={{ opacity: 1, y: 0 }}
        transition={{ duration: 0.4 }}
        className="flex w-full max-w-md flex-col gap-6"
      >
        <header className="text-center">
          <h1 className="font-semibold text-2xl tracking-tight">Welcome back</h1>
          <p className="mt-1 text-muted-foreground">
            Pick up where you left off or start something new
          </p>
        </header>
        {onCreatePage && (
          <div className="flex flex-col gap-1">
            <Button className="h-10 w-full" onClick={() => onCreatePage()}>
              <Plus aria-hidden /> New Page
            </Button>
            {onImport && (
              <Button variant="ghost" className="w-full" onClick={onImport}>
                <FileUp aria-hidden /> Import Markdown files
              </Button>
            )}
            {onImportFolder && (
              <Button variant="ghost" className="w-full" onClick={onImportFolder}>
                <FolderUp aria-hidden /> Import a folder
              </Button>
            )}
          </div>
        )}
        {recent.length > 0 && (
          <div>
            <h2 className="mb-1 px-3 font-medium text-muted-foreground text-xs">Recent</h2>
            <ul className="overflow-clip rounded-lg border bg-card p-1">
              {recent.map(({ id, icon, title, updated_at }) => (
                <li key={id}>
                  <button
                    type="button"
                    onClick={() => onOpenPage(id)}
                    className="flex h-9 w-full items-center gap-2.5 rounded-md px-2 text-left transition-colors hover:bg-accent"
                  >
                    <PageIcon icon={icon} />
                    <span dir="auto" className="min-w-0 flex-1 truncate text-left">
                      {title || 'Untitled'}
                    </span>
                    <span className="text-muted-foreground text-xs">{dateOf(updated_at)}</span>
                  </button>
                </li>
              ))}
            </ul>
          </div>
        )}
        <p className="text-center text-muted-foreground text-xs">
          Press <Kbd keys="⌘K" /> to search all pages
        </p>
      </motion.section>
    </div>
  )
}
