/*
 * Shows a row of tabs for moving between files, each with a badge and a two-part progress bar. The
 * parent supplies the counts and the active id and does the switching in onSelectFile; no state is
 * kept here. With a single file, or none, there is nothing to choose and the row is left out.
 */
import { FileText } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { shareOf } from '../records/files.ts'

/**
 * The counts are plain numbers of segments; the percentages are derived from them at render.
 * translated_count is treated as including the confirmed ones, which is why the bar subtracts one
 * share from the other.
 */
export interface FileTab {
  id: string
  original_name: string
  segment_count: number
  translated_count: number
  confirmed_count: number
}

interface FileTabsProps {
  files: readonly FileTab[]
  activeFileId: string
  onSelectFile: (id: string) => void
}

/** The other files of the job, with how far each is. */
export function FileTabs({ files, activeFileId, onSelectFile }: FileTabsProps) {
  if (files.length <= 1) return null
  return (
    <nav aria-label="Files" className="flex shrink-0 fade-sides overflow-x-auto border-b px-2">
      {files.map((file) => {
        // Both shares refer to all segments of the file. With 100 segments, 60 translated and 40
        // confirmed, the bar has 40% in the success colour and then 60 - 40 = 20% in the primary
        // one. The difference is held at zero or above, so a confirmed share larger than the
        // translated one gives no negative width. The badge turns to success at 100.
        const confirmed = shareOf(file.confirmed_count, file.segment_count)
        const translated = shareOf(file.translated_count, file.segment_count)
        const isActive = file.id === activeFileId
        return (
          <button
            key={file.id}
            type="button"
            aria-current={isActive ? 'page' : undefined}
            title={`${file.original_name}\n${file.segment_count} segments\n${file.translated_count} translated\n${file.confirmed_count} confirmed\nConfirmed ${confirmed}%\nTranslated ${translated}%`}
            onClick={() => onSelectFile(file.id)}
            className={cn(
              'flex shrink-0 flex-col gap-1 border-transparent border-b-2 px-3 py-1.5',
              isActive ? 'border-primary' : 'text-muted-foreground hover:text-foreground',
            )}
          >
            <span className="flex items-center gap-1.5">
              <FileText aria-hidden className="size-3.5" />
              <span className="max-w-48 truncate">{file.original_name}</span>
              <Badge tone={confirmed >= 100 ? 'success' : 'neutral'}>{confirmed}%</Badge>
            </span>
            <span className="flex h-0.5 overflow-hidden rounded-full bg-accent">
              <span className="bg-success" style={{ width: `${confirmed}%` }} />
              <span
                className="bg-primary"
                style={{ width: `${Math.max(0, translated - confirmed)}%` }}
              />
            </span>
          </button>
        )
      })}
    </nav>
  )
}
