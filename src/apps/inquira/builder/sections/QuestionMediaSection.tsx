/*
 * Attaches one picture, video or audio file to a question, or removes it. A button for a kind
 * opens a dialog, which turns a link or an uploaded file into an address and its source; the
 * section adds the kind and passes the finished media to onUpdate. The media itself lives with the
 * caller, and the state here only says which dialog is open and what has been entered in it.
 */
import { ImageIcon, type LucideIcon, Music, Video } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { QuestionMedia } from '#lib/forms/form.ts'
import { normalizeVideoLink } from '#lib/richText/videoEmbedUrl.ts'
import { useInquira } from '../../parts/useInquira.ts'
import { QuestionMediaView, VideoEmbed } from '../../player/QuestionMediaView.tsx'
import { uploadMedia } from '../../records/media.ts'

type Kind = QuestionMedia['type']

/**
 * The limit in mostMB is used twice, in the hint of the dialog and in the limits given to
 * uploadMedia, so changing it here changes both.
 */
const kinds: readonly { kind: Kind; label: string; icon: LucideIcon; mostMB: number }[] = [
  { kind: 'image', label: 'Picture', icon: ImageIcon, mostMB: 5 },
  { kind: 'video', label: 'Video', icon: Video, mostMB: 50 },
  { kind: 'audio', label: 'Audio', icon: Music, mostMB: 20 },
]

interface QuestionMediaSectionProps {
  media: QuestionMedia | undefined
  /**
   * Undefined removes the media.
   */
  onUpdate: (media: QuestionMedia | undefined) => void
}

/** One picture, film or recording below the question. */
export function QuestionMediaSection({ media, onUpdate }: QuestionMediaSectionProps) {
  // The kind whose dialog is open, or undefined for none. Since the dialog is mounted only while
  // this is set, a link or file from an earlier opening is gone the next time.
  const [asked, setAsked] = useState<Kind>()
  return (
    <FieldGroup label="Media">
      <div className="flex gap-2">
        {kinds.map(({ kind, label, icon: Icon }) => {
          // A question holds a single media object, so while a video is attached the picture and
          // audio buttons are disabled and their tip says why. The video button stays enabled, but
          // its click handler does nothing until the video is removed.
          const isOther = media !== undefined && media.type !== kind
          const tip = isOther
            ? 'Remove current media to add a different type'
            : `Add ${label.toLowerCase()}`
          return (
            <Tooltip key={kind} content={tip}>
              <Button
                variant="outline"
                size="icon"
                aria-label={tip}
                disabled={isOther}
                focusableWhenDisabled
                className={cn(media?.type === kind && 'border-primary text-primary')}
                onClick={() => media?.type !== kind && setAsked(kind)}
              >
                <Icon aria-hidden />
              </Button>
            </Tooltip>
          )
        })}
      </div>
      {media && (
        <div className="mt-3">
          <QuestionMediaView media={media} onRemove={() => onUpdate(undefined)} />
        </div>
      )}
      {asked && (
        <AttachDialog
          kind={asked}
          onAttach={(url, source) => onUpdate({ type: asked, source, url })}
          onClose={() => setAsked(undefined)}
        />
      )}
    </FieldGroup>
  )
}

interface AttachDialogProps {
  kind: Kind
  onAttach: (url: string, source: string) => void
  onClose: () => void
}

function AttachDialog({ kind, onAttach, onClose }: AttachDialogProps) {
  const { userId = '' } = useInquira()
  // The lookup can't fail, because the kind comes from a button that was itself made from kinds.
  const { label, mostMB } = kinds.find((each) => each.kind === kind)!
  const [link, setLink] = useState('')
  const [file, setFile] = useState<File>()
  // Checks, preview and the stored address all use this normalized form and not the text as typed.
  const address = normalizeVideoLink(link)
  // Parsing alone isn't enough, since mailto: or ftp: addresses parse too; only http and https
  // count as a link. This decides whether the link can be submitted and whether a video is
  // previewed.
  const isLink = URL.canParse(address) && /^https?:/.test(address)
  return (
    <FormDialog
      size="sm"
      title={`Add ${label.toLowerCase()}`}
      submitLabel="Add"
      canSubmit={isLink || file !== undefined}
      onClose={onClose}
      onSubmit={async () => {
        // Without a file the link is attached at once and nothing is uploaded.
        if (!file) return onAttach(address, 'link')
        // For a video this gives a limit of 50 and the kind "video/". If the upload rejects,
        // onAttach is not reached and the question keeps what it had.
        const limits = { mostMB, kind: `${kind}/`, extension: 'bin' }
        onAttach(await uploadMedia(userId, file, limits), 'upload')
      }}
    >
      {kind !== 'image' && (
        <Field
          label="Link"
          help={kind === 'video' ? 'From YouTube, Vimeo or any other address.' : undefined}
        >
          <Input value={link} onChange={(event) => setLink(event.target.value)} />
        </Field>
      )}
      {isLink && kind === 'video' && (
        <VideoEmbed media={{ type: 'video', source: 'link', url: address }} />
      )}
      {!link && (
        <FileDrop
          accept={`${kind}/*`}
          title={file?.name}
          hint={`Up to ${mostMB} MB`}
          onFiles={([chosen]) => setFile(chosen)}
        />
      )}
    </FormDialog>
  )
}
