import {
  ChevronRight,
  Download,
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileMusic,
  FileSpreadsheet,
  FileText,
  FileVideo,
  type LucideIcon,
} from 'lucide-react'
import { lazy, Suspense } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { type FileIcon, filePreviewKind, fileTypeIcon } from '#lib/fileKind.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import { readFilled } from '#lib/read.ts'
import type { FileAddress, MediaAttributes } from './fileAddress.ts'

const FilePreview = lazy(() => import('../previews/FilePreview.tsx'))

const icons: Record<FileIcon, LucideIcon> = {
  image: FileImage,
  video: FileVideo,
  audio: FileMusic,
  archive: FileArchive,
  spreadsheet: FileSpreadsheet,
  code: FileCode,
  document: FileText,
  file: File,
}

interface FileCardProps {
  attributes: MediaAttributes
  address: FileAddress
  isOpen: boolean
  onToggle: () => void
  /** Told why a file can't be downloaded. */
  onFault: (message: string) => void
}

/** Hands a file to the reader; answers why not where it can't. */
function download(url: string | undefined, name: string | undefined): string | undefined {
  if (!url) return 'File is not available'
  if (!/^(https?|blob):/i.test(url)) return 'File URL is not valid'
  const link = document.createElement('a')
  link.href = url
  link.download = name ?? 'download'
  link.target = '_blank'
  link.rel = 'noopener noreferrer'
  document.body.append(link)
  link.click()
  link.remove()
  return undefined
}

/** A file in a text: its name and size, a preview below, and the way to have it. */
export function FileCard({ attributes, address, isOpen, onToggle, onFault }: FileCardProps) {
  const name = readFilled(attributes.name)
  const mimeType = readFilled(attributes.mimeType)
  const size = Number(attributes.size) || 0
  const Icon = icons[fileTypeIcon(name, mimeType)]
  const kind = filePreviewKind(name, mimeType, size)
  const canOpen = kind !== 'none'
  const isShown = isOpen && canOpen
  return (
    <div className="overflow-clip rounded-lg border bg-card">
      <div className="flex items-center gap-2 p-1.5">
        <button
          type="button"
          disabled={!canOpen}
          aria-expanded={canOpen ? isShown : undefined}
          onClick={onToggle}
          className="flex h-9 min-w-0 flex-1 items-center gap-2.5 rounded-md px-2 text-left enabled:hover:bg-accent"
        >
          <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" />
          <span className="truncate font-medium">{name ?? 'File'}</span>
          {size > 0 && (
            <span className="shrink-0 text-muted-foreground text-xs tabular-nums">
              {formatFileSize(size)}
            </span>
          )}
          {canOpen && (
            <ChevronRight
              aria-hidden
              className={cn(
                'ml-auto size-4 shrink-0 text-muted-foreground transition-transform',
                isShown && 'rotate-90',
              )}
            />
          )}
        </button>
        <Button
          variant="ghost"
          size="icon"
          aria-label={`Download ${name ?? 'file'}`}
          disabled={address.isLoading && !address.url}
          onClick={() => {
            const fault = download(address.url, name)
            if (fault) onFault(fault)
          }}
        >
          <Download aria-hidden />
        </Button>
      </div>
      {isShown && (
        <div className="border-t">
          <Suspense fallback={<Spinner className="m-4" />}>
            <FilePreview kind={kind} name={name} address={address} />
          </Suspense>
        </div>
      )}
    </div>
  )
}
