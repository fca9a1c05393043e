import { ImagePlus, SmilePlus } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { IconPicker } from '#core/icons/IconPicker.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { CoverChooserDialog } from './covers/CoverChooserDialog.tsx'
import { GradientCoverDesigner } from './covers/GradientCoverDesigner.tsx'
import { coverBackground } from './covers/gradientCover.ts'
import { coverFileTypes, uploadCoverImage } from './covers/uploadCoverImage.ts'
import { PageIcon } from './PageIcon.tsx'
import type { Page } from './pageTree.ts'
import { PageTags } from './tags/PageTags.tsx'
import { useJotwell } from './useJotwell.ts'
import type { usePageMetaAutosave } from './usePageMetaAutosave.ts'

interface PageHeaderProps {
  page: Page
  meta: ReturnType<typeof usePageMetaAutosave>
  isEditable: boolean
  /** Enter in the title leads on to the text. */
  onDone: () => void
}

const fieldClass =
  'field-sizing-content w-full resize-none bg-transparent outline-none placeholder:text-muted-foreground/60'

/** A page's cover, icon, title, description and tags. */
export function PageHeader({ page, meta, isEditable, onDone }: PageHeaderProps) {
  const { tree } = useJotwell()
  const description = useRef<HTMLTextAreaElement>(null)
  const [showsDescription, setShowsDescription] = useState(false)
  const changeIcon = (icon: string | null) => tree.updatePage(page.id, { icon })
  const follow = (event: KeyboardEvent) => {
    // Titles and descriptions are one line, however long.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    onDone()
  }
  const hasDescription = Boolean(meta.description) || showsDescription

  return (
    <header className="group/header">
      <PageCover page={page} isEditable={isEditable}>
        {(addCover) => (
          <div className="mx-auto w-full max-w-3xl px-12 max-md:px-5">
            {page.icon && (
              <div className={page.cover_url ? '-mt-8 relative z-10 w-fit' : 'mt-10 w-fit'}>
                {isEditable ? (
                  <IconPicker
                    icon={page.icon}
                    onChange={changeIcon}
                    trigger={
                      <button
                        type="button"
                        aria-label="Change icon"
                        className="rounded-lg p-1 hover:bg-accent"
                      >
                        <PageIcon icon={page.icon} className="size-14" />
                      </button>
                    }
                  />
                ) : (
                  <PageIcon icon={page.icon} className="size-14" />
                )}
              </div>
            )}
            {isEditable && (
              <div className="-ml-2.5 flex h-9 items-center gap-1 pt-2 not-group-hover/header:out-of-sight [&_button]:text-muted-foreground transition-opacity">
                {!page.icon && (
                  <IconPicker
                    icon={null}
                    onChange={changeIcon}
                    trigger={
                      <Button variant="ghost" size="sm">
                        <SmilePlus aria-hidden /> Add icon
                      </Button>
                    }
                  />
                )}
                {!page.cover_url && (
                  <Button variant="ghost" size="sm" onClick={addCover}>
                    <ImagePlus aria-hidden /> Add cover
                  </Button>
                )}
                {!hasDescription && (
                  <Button
                    variant="ghost"
                    size="sm"
                    onClick={() => {
                      setShowsDescription(true)
                      setTimeout(() => description.current?.focus())
                    }}
                  >
                    Add description
                  </Button>
                )}
              </div>
            )}
            <textarea
              data-page-title
              dir="auto"
              rows={1}
              value={meta.title}
              readOnly={!isEditable}
              aria-label="Page title"
              placeholder="Untitled"
              onFocus={(event) => meta.title === 'Untitled' && event.target.select()}
              // A click would put the cursor into what the focus has selected.
              onMouseDown={(event) => {
                if (meta.title !== 'Untitled') return
                event.preventDefault()
                event.currentTarget.focus()
              }}
              onChange={(event) => meta.handleTitleChange(event.target.value.replace(/\n/g, ' '))}
              onKeyDown={follow}
              className={`${fieldClass} mt-2 block font-semibold text-3xl leading-tight tracking-tight`}
            />
            {hasDescription && (
              <textarea
                ref={description}
                dir="auto"
                rows={1}
                value={meta.description}
                readOnly={!isEditable}
                aria-label="Page description"
                placeholder="Add a description…"
                onChange={(event) =>
                  meta.handleDescriptionChange(event.target.value.replace(/\n/g, ' '))
                }
                onBlur={() => setShowsDescription(false)}
                onKeyDown={follow}
                className={`${fieldClass} mt-1 block text-base text-muted-foreground`}
              />
            )}
            <PageTags page={page} isEditable={isEditable} />
          </div>
        )}
      </PageCover>
    </header>
  )
}

interface PageCoverProps {
  page: Page
  isEditable: boolean
  /** What stands below the cover; it gets the way to choose one. */
  children: (choose: () => void) => React.ReactNode
}

function PageCover({ page, isEditable, children }: PageCoverProps) {
  const { tree } = useJotwell()
  const file = useRef<HTMLInputElement>(null)
  const [dialog, setDialog] = useState<'choose' | 'gradient'>()
  const [busy, run] = useBusy()
  const cover = page.cover_url && coverBackground(page.cover_url)
  const choose = () => setDialog('choose')
  const store = async (cover_url: string | null) => {
    const { error } = await tree.updatePage(page.id, { cover_url })
    if (error) throw error
  }
  return (
    <>
      {cover && (
        <div
          role="img"
          aria-label="Page cover"
          style={{ background: cover }}
          className="group/cover relative h-44"
        >
          {isEditable && (
            <div className="absolute right-4 bottom-3 flex gap-1.5 not-group-hover/cover:out-of-sight transition-opacity">
              <Button variant="outline" size="sm" busy={busy} onClick={choose}>
                Change cover
              </Button>
              <Button
                variant="outline"
                size="sm"
                onClick={() => tree.updatePage(page.id, { cover_url: null })}
              >
                Remove
              </Button>
            </div>
          )}
        </div>
      )}
      {children(choose)}
      {isEditable && (
        <>
          <CoverChooserDialog
            open={dialog === 'choose'}
            onOpenChange={() => setDialog(undefined)}
            onPickUpload={() => file.current?.click()}
            onPickGradient={() => setDialog('gradient')}
          />
          <GradientCoverDesigner
            open={dialog === 'gradient'}
            onOpenChange={() => setDialog(undefined)}
            cover={page.cover_url}
            onApply={store}
          />
          <input
            ref={file}
            type="file"
            accept={coverFileTypes}
            aria-label="Cover image"
            hidden
            onChange={(event) => {
              const [chosen] = event.target.files ?? []
              void run(() => uploadCoverImage(chosen, page, tree.updatePage))
              event.target.value = ''
            }}
          />
        </>
      )}
    </>
  )
}
