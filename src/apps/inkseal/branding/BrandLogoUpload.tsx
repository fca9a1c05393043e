import { ImageIcon } from 'lucide-react'
import { useRef, useState } from 'react'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import { KnownLogo } from '#core/workspaces/KnownLogo.tsx'
import { storeLogo } from './storeLogo.ts'

const accepted = ['image/png', 'image/svg+xml', 'image/jpeg', 'image/webp']
const mostBytes = 2 * 1024 * 1024

interface BrandLogoUploadProps {
  workspaceId: string
  logoUrl: string
  onUpload: (url: string) => void
}

export function BrandLogoUpload({ workspaceId, logoUrl, onUpload }: BrandLogoUploadProps) {
  const input = useRef<HTMLInputElement>(null)
  const [isUploading, setUploading] = useState(false)

  const take = async (file: File | undefined) => {
    if (!file || isUploading) return
    if (file.size > mostBytes) return void toast.error('Logo must be under 2MB')
    if (!accepted.includes(file.type)) return void toast.error('Only PNG, SVG, JPG, or WebP files')
    setUploading(true)
    try {
      onUpload(await storeLogo(workspaceId, file))
      toast.success('Logo uploaded')
    } catch (error) {
      const reason = error instanceof Error && error.message
      toast.error(`Upload failed: ${reason || 'An unexpected error occurred'}`)
    }
    setUploading(false)
  }

  return (
    <div className="flex flex-col gap-2">
      <button
        type="button"
        onClick={() => input.current?.click()}
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          event.preventDefault()
          void take(event.dataTransfer.files[0])
        }}
        className="flex w-full items-center gap-3 rounded-lg border border-dashed p-3 text-left hover:bg-muted"
      >
        <span className="grid h-12 w-24 place-items-center overflow-hidden rounded-md bg-white">
          {isUploading ? (
            <Spinner />
          ) : logoUrl ? (
            <img
              src={publicFileAddress(logoUrl)}
              alt="Logo"
              className="max-h-10 max-w-20 object-contain"
            />
          ) : (
            <ImageIcon aria-hidden className="size-5 text-neutral-400" />
          )}
        </span>
        <span>
          <span className="block font-medium">{logoUrl ? 'Change logo' : 'Upload logo'}</span>
          <span className="text-muted-foreground text-xs">PNG, SVG, JPG up to 2MB</span>
        </span>
        <input
          ref={input}
          type="file"
          accept={accepted.join()}
          hidden
          onClick={(event) => event.stopPropagation()}
          onChange={(event) => {
            void take(event.target.files?.[0])
            event.target.value = ''
          }}
        />
      </button>
      {!logoUrl && <KnownLogo workspaceId={workspaceId} onFile={take} />}
    </div>
  )
}
