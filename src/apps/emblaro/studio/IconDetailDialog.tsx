/*
 * Shows one app's icon large, offers PNG downloads, and lets its style be changed or another icon
 * be put in its place. The dialog saves no choice itself: an upload or an earlier drawing becomes
 * a Replacement that goes to the parent through onReplace and comes back as the effective icon.
 * Changes of style take the same round through onUpdateStyle. An uploaded picture goes one of two
 * ways: a small SVG travels as markup inside the replacement, anything else is stored and travels
 * as an address.
 */
import { Download, RotateCcw, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { sanitizeSvgMarkup } from '#core/apps/sanitizeSvgMarkup.ts'
import { svgAddress } from '#core/files/svgAddress.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { cleanLogo, storeBrandLogo } from '../brands/storeBrandLogo.ts'
import { useIconHistory } from '../logos/logos.ts'
import { OverriddenAppIcon, StyledAppIcon } from './AppIcons.tsx'
import { downloadIconPng } from './downloadIconPng.ts'
import type { EffectiveIcon, Replacement } from './iconOverrides.ts'
import type { IconStyle, StudioApp } from './iconStyles.ts'
import { RegenerateIconDialog } from './RegenerateIconDialog.tsx'
import { StyleControls } from './StyleControls.tsx'

/**
 * Handed to downloadIconPng as they are, and also the labels and keys of the buttons, so no size
 * may appear twice.
 */
const sizes = [32, 64, 128, 256, 512, 1024]

interface IconDetailDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  app: StudioApp
  iconStyle: IconStyle
  /**
   * Gets only the fields that changed; the parent applies them to this app alone.
   */
  onUpdateStyle: (changed: Partial<IconStyle>) => void
  onResetStyle: () => void
  /**
   * True when the app has an entry of its own among the styles per icon, which brings up the
   * button that leads back to the common look.
   */
  hasStyleOverride: boolean
  effectiveIcon: EffectiveIcon
  /**
   * Decides only whether the part for replacing the icon is shown. The downloads and the style
   * controls are there either way.
   */
  canEdit: boolean
  /**
   * The parent holds the choice as unsaved, so calling this changes nothing yet for the rest of
   * the workspace.
   */
  onReplace: (replacement: Replacement) => void
  onRemoveReplacement: () => void
}

/**
 * The base of each replacement made here. Spreading it and setting the fields that differ leaves
 * the others null, so a new choice carries nothing over from the one before it.
 */
const usual: Replacement = {
  override_type: 'svg',
  image_url: null,
  svg_code: null,
  color_primary: null,
}

/** Every page reads the icons of its workspace: a larger drawing is kept as a file. */
const mostOfDrawing = 50_000

/** One app's icon: its look, what was drawn for it, and a picture in its place. */
export function IconDetailDialog({
  open,
  onOpenChange,
  app,
  iconStyle,
  onUpdateStyle,
  onResetStyle,
  hasStyleOverride,
  effectiveIcon,
  canEdit,
  onReplace,
  onRemoveReplacement,
}: IconDetailDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const { history } = useIconHistory(app.id)
  const [isDrawing, setDrawing] = useState(false)
  const isReplaced = effectiveIcon.source !== 'default'
  const upload = async (file: File | undefined) => {
    // A drop without a file arrives as undefined. The workspace is needed further down, where a
    // file is stored under its id.
    if (!file || !currentWorkspace) return
    try {
      // This comes before the choice between the two ways, because the extension and the size that
      // decide it are those of the cleaned picture, not of the file that was dropped.
      const icon = await cleanLogo(file)
      // The size is in bytes, not characters: an SVG of exactly 50,000 bytes still goes in as
      // markup, one of 50,001 is stored as a file.
      if (icon.extension === 'svg' && icon.content.size <= mostOfDrawing) {
        const svg_code = sanitizeSvgMarkup(await icon.content.text()) ?? null
        // The type stays 'svg', as `usual` has it; only the other way below has to set it.
        onReplace({ ...usual, svg_code })
        return
      }
      // The random part gives each upload its own name, such as app-mail-1a2b3c4d for the app id
      // "mail". A second picture for the same app thus does not share a name with the first, which
      // a saved icon may still point to.
      const slug = `app-${app.id}-${crypto.randomUUID().slice(0, 8)}`
      // The file is stored right away, before the user saves anything, since the replacement
      // carries only its address.
      const image_url = await storeBrandLogo(currentWorkspace.id, app.name, icon, slug)
      onReplace({ ...usual, override_type: 'image', image_url })
    } catch (error) {
      // Catches failures in cleaning, reading and storing alike. onReplace comes last on both
      // ways, so after such a failure the icon is still the one from before.
      toast.error('This picture can’t be used', { description: (error as Error).message })
    }
  }
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title={app.name} size="lg" isLive>
      <DialogBody className="grid grid-cols-1 items-start gap-6 pb-5 md:grid-cols-2">
        <div className="flex flex-col gap-4">
          <div className="grid h-44 place-items-center rounded-lg bg-muted">
            {isReplaced ? (
              <OverriddenAppIcon app={app} effectiveIcon={effectiveIcon} size={80} />
            ) : (
              <StyledAppIcon app={app} style={iconStyle} size={72} />
            )}
          </div>
          <section>
            <h3 className="mb-1.5 font-medium">Download PNG</h3>
            <div className="flex flex-wrap gap-1.5">
              {sizes.map((size) => (
                <Button
                  key={size}
                  variant="outline"
                  size="sm"
                  onClick={() => downloadIconPng(app, iconStyle, size)}
                >
                  <Download aria-hidden /> {size}
                </Button>
              ))}
            </div>
          </section>
          {canEdit && (
            <section className="flex flex-col gap-2">
              <h3 className="font-medium">Another icon</h3>
              <div className="flex flex-wrap gap-2">
                <Button variant="outline" size="sm" onClick={() => setDrawing(true)}>
                  <Sparkles aria-hidden /> Have one drawn
                </Button>
                {isReplaced && (
                  <Button variant="outline" size="sm" onClick={onRemoveReplacement}>
                    <RotateCcw aria-hidden /> Usual icon
                  </Button>
                )}
              </div>
              {history.length > 0 && (
                <div className="flex flex-wrap gap-1.5">
                  {history.map(({ id, name, svg_code }) => (
                    <button
                      key={id}
                      type="button"
                      title="Use this icon"
                      aria-label={`Use the icon drawn for ${name}`}
                      onClick={() => onReplace({ ...usual, svg_code })}
                      className="rounded-md border p-1.5 hover:bg-muted"
                    >
                      <img src={svgAddress(svg_code)} alt="" className="size-9" />
                    </button>
                  ))}
                </div>
              )}
              <FileDrop
                accept="image/*"
                title="Or drop a picture of your own"
                onFiles={([file]) => void upload(file)}
              />
            </section>
          )}
        </div>
        <div className="flex flex-col gap-4">
          <div className="flex min-h-7 items-center justify-between">
            <h3 className="font-medium">Look</h3>
            {hasStyleOverride && (
              <span className="flex items-center gap-2">
                <Badge>Its own</Badge>
                <Button variant="ghost" size="sm" onClick={onResetStyle}>
                  Like the others
                </Button>
              </span>
            )}
          </div>
          <StyleControls style={iconStyle} onChange={onUpdateStyle} />
        </div>
      </DialogBody>
      {isDrawing && <RegenerateIconDialog open onOpenChange={setDrawing} app={app} />}
    </Dialog>
  )
}
