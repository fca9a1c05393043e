import { type CSSProperties, type ReactNode, useState } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { readFilled } from '#lib/read.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import type { NodeViews } from '../RichText.tsx'
import './blocks.css'
import { Bookmark } from './Bookmark.tsx'
import { columnTexts } from './columnTexts.ts'
import { Diagram } from './Diagram.tsx'
import { Formula } from './Formula.tsx'
import { FileCard } from './media/FileCard.tsx'
import type { MediaAttributes, UseFileAddress } from './media/fileAddress.ts'
import { SignedImage } from './media/SignedImage.tsx'
import { AudioPlayer, VideoPlayer } from './media/VideoPlayer.tsx'
import { calloutShade } from './palette.ts'

interface MediaProps {
  node: RichNode
  useAddress: UseFileAddress
}

/** Pages and documents for those who only read them. How files are found depends on who reads. */
export function readerViews(useAddress: UseFileAddress): NodeViews {
  const media = (node: RichNode) => <Media node={node} useAddress={useAddress} />
  return {
    image: media,
    video: media,
    audio: media,
    file: media,
    callout: ({ attrs }, children) => <Callout attributes={attrs}>{children}</Callout>,
    toggle: ({ attrs }, children) => (
      <Toggle isExpanded={attrs?.expanded !== false}>{children}</Toggle>
    ),
    toggleSummary: (_, children) => <div data-type="toggleSummary">{children}</div>,
    toggleContent: (_, children) => <div data-type="toggleContent">{children}</div>,
    columns: ({ attrs }) => <Columns texts={columnTexts(attrs)} />,
    equation: ({ attrs }) => readFilled(attrs?.latex) && <Formula latex={String(attrs?.latex)} />,
    diagram: ({ attrs }) => readFilled(attrs?.source) && <Diagram source={String(attrs?.source)} />,
    emoji: ({ attrs }) => readFilled(attrs?.emoji),
    bookmark: ({ attrs }) => <Bookmark attributes={attrs ?? {}} />,
    button: ({ attrs }) => <LinkButton attributes={attrs ?? {}} />,
    // Leads through the pages of a workspace, which a reader may not see.
    breadcrumb: () => null,
    formField: ({ attrs }) => readFilled(attrs?.value) ?? readFilled(attrs?.label),
    variable: ({ attrs }) => `{{${attrs?.variableName}}}`,
  }
}

function Media({ node: { type, attrs = {} }, useAddress }: MediaProps) {
  const address = useAddress(attrs)
  const caption = readFilled(attrs.caption)
  const width = type === 'image' || type === 'video' ? Number(attrs.width) || undefined : undefined
  // A place that nobody filled.
  if (!attrs.src && !attrs.url && !attrs['data-s3-key']) return null
  return (
    <div className="media" data-align={readFilled(attrs.align)}>
      <figure style={width ? { width } : undefined}>
        {type === 'image' && <SignedImage attributes={attrs} address={address} />}
        {type === 'video' && <VideoPlayer attributes={attrs} address={address} />}
        {type === 'audio' && <AudioPlayer attributes={attrs} address={address} />}
        {type === 'file' && <File attributes={attrs} address={address} />}
        {caption && <figcaption>{caption}</figcaption>}
      </figure>
    </div>
  )
}

function File(file: { attributes: MediaAttributes; address: ReturnType<UseFileAddress> }) {
  const [isOpen, setOpen] = useState(file.attributes.previewExpanded === true)
  const [fault, setFault] = useState<string>()
  return (
    <>
      <FileCard {...file} isOpen={isOpen} onToggle={() => setOpen(!isOpen)} onFault={setFault} />
      {fault && (
        <p role="alert" className="text-destructive text-xs">
          {fault}
        </p>
      )}
    </>
  )
}

function Callout({ attributes, children }: { attributes?: MediaAttributes; children: ReactNode }) {
  const icon = readFilled(attributes?.icon)
  return (
    <div
      className="callout"
      style={{ '--shade': calloutShade(attributes?.color) } as CSSProperties}
    >
      {icon && (
        <span className="callout-icon">
          <IconDisplay icon={icon} className="size-5" />
        </span>
      )}
      <div className="min-w-0 flex-1">{children}</div>
    </div>
  )
}

function Toggle({ isExpanded, children }: { isExpanded: boolean; children: ReactNode }) {
  const [isOpen, setOpen] = useState(isExpanded)
  return (
    <div data-type="toggle" data-expanded={isOpen}>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-label={isOpen ? 'Collapse toggle' : 'Expand toggle'}
        onClick={() => setOpen(!isOpen)}
        className="toggle-mark"
      />
      <div>{children}</div>
    </div>
  )
}

const Columns = ({ texts }: { texts: string[] }) => (
  <div className="columns-grid my-3" data-count={texts.length}>
    {texts.map((text, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: columns have no other name than their place.
      <div key={at} className="whitespace-pre-wrap">
        {text}
      </div>
    ))}
  </div>
)

function LinkButton({ attributes }: { attributes: MediaAttributes }) {
  const address = attributes.actionType === 'open_link' && safeLink(attributes.actionValue)
  // One that writes into the text has nothing to do for a reader.
  if (!address) return null
  return (
    <a
      href={address}
      target="_blank"
      rel="noopener noreferrer nofollow"
      className="my-2 inline-flex h-9 items-center rounded-md border bg-card px-3.5 font-medium text-foreground! no-underline! hover:bg-muted"
    >
      {readFilled(attributes.label) ?? 'Open'}
    </a>
  )
}
