/*
 * Lists the files of a workspace as cards, filtered by folder, and lets editors upload and delete
 * them. The list query feeds the filter, and the filtered rows replace the query's data before
 * QueryView sees them. Uploads and deletions go through the functions in assets.ts, which name the
 * table they change. The only states held here are the chosen folder and, in each card, the short
 * notice that the address was copied.
 */
import { Check, Copy, Download, FileText, Images, Trash } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import {
  type Asset,
  acceptedFiles,
  assets,
  deleteAsset,
  folders,
  publicAddress,
  uploadAsset,
} from './assets.ts'

/** Pictures and files that campaigns use. Anyone with a file's address can load it. */
export default function HeraldoAssets() {
  const { workspaceId, canEdit } = useMarketing()
  const { query } = assets.useList(workspaceId)
  const [folder, setFolder] = useState('')
  // While the query has no data this stays undefined, so loading is not mistaken for an empty
  // list. Because the filtered rows are what QueryView receives, a folder without files shows the
  // empty state even when other folders have some.
  const shown = query.data?.filter((asset) => !folder || asset.folder === folder)
  return (
    <Page>
      <Toolbar>
        <Select
          aria-label="Folder"
          className="w-40"
          value={folder}
          onValueChange={setFolder}
          options={[{ value: '', label: 'All Assets' }, ...folders]}
        />
      </Toolbar>
      {canEdit && workspaceId && (
        <FileDrop
          accept={acceptedFiles}
          multiple
          hint="Pictures for emails, or a PDF to link to"
          onFiles={async (files) => {
            // Files go up one after another, into the chosen folder or into general when all
            // folders are shown. If one upload rejects, the loop ends there: with three files and
            // a failure at the second, the first stays and the third is not tried.
            for (const file of files) await uploadAsset(workspaceId, file, folder || 'general')
          }}
        />
      )}
      <QueryView
        query={{ ...query, data: shown }}
        empty={
          <EmptyState
            icon={Images}
            title="Nothing here yet"
            description="Logos, photos and banners, ready for every campaign."
          />
        }
      >
        {(list) => (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(11rem,1fr))] gap-3">
            {list.map((asset) => (
              <li key={asset.id}>
                <AssetCard asset={asset} canEdit={canEdit} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </Page>
  )
}

/**
 * Shows one file with its actions. Opening, copying and downloading all use the same public
 * address; only deleting depends on canEdit.
 */
function AssetCard({ asset, canEdit }: { asset: Asset; canEdit: boolean }) {
  const [isCopied, setCopied] = useState(false)
  const address = publicAddress(asset)
  const copy = async () => {
    // The notice waits for the clipboard. If the browser refuses the write, the lines below do not
    // run and the button keeps its “Copy URL” label.
    await navigator.clipboard.writeText(address)
    setCopied(true)
    // Two seconds later the icon and label change back.
    setTimeout(() => setCopied(false), 2000)
  }
  const remove = async () => {
    // Nothing is deleted unless the person agrees in the dialog.
    const agreed = await confirm({
      title: `Delete “${asset.file_name}”?`,
      description: 'It also disappears from emails that were sent already.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await deleteAsset(asset)
  }
  // Images get a lazily loaded preview, and other types such as PDF get an icon. Dimensions appear
  // only when a width is stored: a picture of 600 by 200 shows “600×200” after its size, while a
  // null width renders nothing. The download button adds a download parameter, which makes the
  // storage service send the file as an attachment under its original name; encoding that name
  // keeps characters such as & from breaking the address.
  return (
    <Card className="overflow-hidden p-0">
      <a
        href={address}
        target="_blank"
        rel="noreferrer"
        className="grid h-32 place-items-center bg-accent"
      >
        {asset.mime_type.startsWith('image/') ? (
          <img
            src={address}
            alt={asset.alt_text ?? asset.file_name}
            loading="lazy"
            className="h-32 w-full object-contain"
          />
        ) : (
          <FileText aria-label={asset.file_name} className="size-8 text-muted-foreground" />
        )}
      </a>
      <div className="p-2">
        <p className="truncate" title={asset.file_name}>
          {asset.file_name}
        </p>
        <p className="text-muted-foreground text-xs">
          {formatFileSize(asset.file_size)}
          {asset.width && ` · ${asset.width}×${asset.height}`}
        </p>
        <div className="flex">
          <IconButton
            icon={isCopied ? Check : Copy}
            label={isCopied ? 'Copied!' : 'Copy URL'}
            variant="ghost"
            size="icon-sm"
            onClick={copy}
          />
          <IconButton
            icon={Download}
            label="Download"
            variant="ghost"
            size="icon-sm"
            onClick={() =>
              window.open(`${address}?download=${encodeURIComponent(asset.file_name)}`)
            }
          />
          {canEdit && (
            <IconButton
              icon={Trash}
              label="Delete"
              variant="ghost"
              size="icon-sm"
              onClick={remove}
            />
          )}
        </div>
      </div>
    </Card>
  )
}
