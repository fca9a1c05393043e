import type { AnyExtension } from '@tiptap/core'
import { ReactNodeViewRenderer } from '@tiptap/react'
import { lateView } from '../lateViews.ts'
import { storedNode } from '../storedNodes.ts'
import { BookmarkView } from './BookmarkView.tsx'
import { ButtonNode } from './ButtonNode.tsx'
import './blocks.css'
import { CalloutView } from './CalloutView.tsx'
import { ColumnsView } from './ColumnsView.tsx'
import { DiagramView } from './DiagramView.tsx'
import { EmojiNodeView } from './EmojiNodeView.tsx'
import { EquationView } from './EquationView.tsx'
import { AudioView } from './media/AudioView.tsx'
import { FileNode } from './media/FileNode.tsx'
import { ImageView } from './media/ImageView.tsx'
import { VideoView } from './media/VideoView.tsx'
import { VideoLinks } from './media/videoLinks.ts'
import { ToggleView } from './ToggleView.ts'
import { ToggleKeys } from './toggleKeys.ts'

const controls = 'a, audio, button, iframe, input, select, textarea, video, [role=slider]'

/** What happens in a block's own controls is no business of the text around it. */
const stopEvent = ({ event: { type, target } }: { event: Event }): boolean =>
  type !== 'drop' && target instanceof Element && target.closest(controls) !== null

const views: Record<string, Parameters<typeof ReactNodeViewRenderer>[0]> = {
  image: ImageView,
  video: VideoView,
  audio: AudioView,
  file: FileNode,
  callout: CalloutView,
  columns: ColumnsView,
  equation: EquationView,
  diagram: DiagramView,
  emoji: EmojiNodeView,
  button: ButtonNode,
  bookmark: BookmarkView,
}

/**
 * The blocks that pages and documents hold beyond any other text, each shown and edited in its place.
 * They replace the plain ones: `nodes: withBlocks(storedNodes)`.
 */
const blockNodes: readonly AnyExtension[] = [
  storedNode('toggle').extend({ addNodeView: () => ToggleView }),
  ...Object.entries(views).map(([name, view]) =>
    storedNode(name).extend({
      addNodeView: () => lateView(ReactNodeViewRenderer(view, { stopEvent })),
    }),
  ),
]

/** Nodes of a text with the views of these blocks, and the keys and rules that belong to them. */
export function withBlocks(nodes: readonly AnyExtension[]): AnyExtension[] {
  const seen = new Set(blockNodes.map(({ name }) => name))
  return [...nodes.filter(({ name }) => !seen.has(name)), ...blockNodes, ToggleKeys, VideoLinks]
}
