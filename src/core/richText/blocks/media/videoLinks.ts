import { Extension, InputRule } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { normalizeVideoLink, videoEmbedUrl } from '#lib/richText/videoEmbedUrl.ts'

/** A link to a video service, with the blank that was just typed behind it. */
const typedLink =
  /(?:^|\s)(https?:\/\/(?:(?:www|m|music)\.)?(?:youtube\.com|youtu\.be|youtube-nocookie\.com|vimeo\.com|player\.vimeo\.com|loom\.com)\/\S+)\s$/i

/** Copied together with this much of a page around it, a link is part of a text. */
const mostMarkup = 200

/** Turns a link to a video, typed or pasted, into the video. */
export const VideoLinks = Extension.create({
  name: 'videoLinks',
  // Before the rules that make plain links of addresses.
  priority: 1100,
  addInputRules() {
    const type = this.editor.schema.nodes.video
    if (!type) return []
    return [
      new InputRule({
        find: typedLink,
        handler: ({ state, range, match }) => {
          const link = normalizeVideoLink(match[1] ?? '')
          const start = range.from + match[0].search(/\S/)
          const attrs = videoEmbedUrl(link) ? { url: link } : {}
          state.tr.replaceRangeWith(start, range.to, type.create(attrs))
        },
      }),
    ]
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('videoAutoEmbedPaste'),
      props: {
        handlePaste(view, event) {
          const { state } = view
          const type = state.schema.nodes.video
          const text = event.clipboardData?.getData('text/plain').trim() ?? ''
          const html = event.clipboardData?.getData('text/html') ?? ''
          if (!type || !text || /\s/.test(text) || html.length > text.length + mostMarkup) {
            return false
          }
          const url = normalizeVideoLink(text)
          if (!videoEmbedUrl(url) || state.selection.$from.parent.type.spec.code) return false
          event.preventDefault()
          const start = state.selection.from
          const { tr } = state
          tr.replaceSelectionWith(type.create({ url }), false)
          const { link } = state.schema.marks
          const end = tr.selection.to
          if (link) tr.removeMark(Math.max(0, Math.min(start, end) - 1), end, link)
          view.dispatch(tr.scrollIntoView())
          return true
        },
      },
    }),
  ],
})
