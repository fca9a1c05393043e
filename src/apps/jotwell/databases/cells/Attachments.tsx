import { ExternalLink, Plus, Trash2, Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { openFile } from '#core/files/openFile.ts'
import { useS3Upload } from '#core/files/useS3Upload.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { readList, readObject, readText } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import type { CellPanelProps } from './CellPanel.tsx'

/** The last part of an address, as people would name the file. */
function nameOfUrl(url: string): string {
  try {
    return decodeURI(url).split(/[?#]/)[0]!.split('/').filter(Boolean).at(-1) ?? url
  } catch {
    // Its signs are no text, so the address is the name.
    return url
  }
}

const readFiles = (cell: unknown) =>
  readList(cell).map((each) => {
    const { url: address, name } = readObject(each)
    const link = readText(address, '') || readText(each, '')
    return { url: link, name: readText(name, '') || link }
  })

export function Attachments({ property, value, onChange }: CellPanelProps) {
  const { currentWorkspace } = useWorkspace()
  const { upload, isUploading, progress, lastError } = useS3Upload(
    'jotwell',
    currentWorkspace?.id ?? '',
  )
  const [url, setUrl] = useState('')
  const picker = useRef<HTMLInputElement>(null)
  const files = readFiles(value)
  // An upload ends long after the drawing in which it began.
  const latest = useRef(onChange)
  latest.current = onChange

  const addFile = (file: { url: string; name: string }) =>
    latest.current((now: unknown) => [...readFiles(now), file])
  const add = () => {
    const address = url.trim()
    if (!address) return
    addFile({ url: address, name: nameOfUrl(address) })
    setUrl('')
  }
  const remove = (file: { url: string; name: string }) =>
    onChange((now: unknown) => {
      const held = readFiles(now)
      const place = held.findIndex(({ url, name }) => url === file.url && name === file.name)
      return held.filter((_, index) => index !== place)
    })
  const store = async (chosen: readonly File[]) => {
    for (const file of chosen) {
      const name = file.name.replace(/[^\w.-]+/g, '-').slice(-80)
      const stored = await upload(
        `tables/${property.database_id}/${crypto.randomUUID()}/${name}`,
        file,
      )
      if (!stored) {
        toast.error(`“${file.name}” could not be uploaded`, { description: lastError()?.message })
        return
      }
      addFile({ url: stored.publicUrl, name: file.name })
    }
  }
  return (
    <div className="flex w-72 flex-col gap-1">
      {files.map((file, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same address may stand there twice.
        <div key={index} className="flex items-center gap-0.5 pl-1">
          <span title={file.name} className="min-w-0 flex-1 truncate">
            {file.name}
          </span>
          {safeLink(file.url) && (
            <IconButton
              icon={ExternalLink}
              size="icon-sm"
              label="Open attachment"
              onClick={() => void openFile(safeLink(file.url)!, file)}
            />
          )}
          <IconButton
            icon={Trash2}
            size="icon-sm"
            label="Remove attachment"
            onClick={() => remove(file)}
          />
        </div>
      ))}
      <div className="flex gap-1">
        <Input
          autoFocus
          aria-label="File URL"
          placeholder="Paste a file URL…"
          value={url}
          onValueChange={setUrl}
          onKeyDown={(event) => event.key === 'Enter' && add()}
          className="min-w-0 flex-1"
        />
        <IconButton icon={Plus} label="Add attachment" disabled={!url.trim()} onClick={add} />
      </div>
      <Button
        variant="outline"
        size="sm"
        busy={isUploading}
        onClick={() => picker.current?.click()}
      >
        <Upload aria-hidden /> {isUploading ? `${progress}%` : 'Choose files'}
      </Button>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        aria-label="Files"
        onChange={({ target }) => {
          void store([...(target.files ?? [])])
          target.value = ''
        }}
      />
    </div>
  )
}
