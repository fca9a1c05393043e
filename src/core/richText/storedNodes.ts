import {
  type AnyExtension,
  type Attribute,
  mergeAttributes,
  Node,
  type NodeConfig,
} from '@tiptap/core'
import { CodeBlock } from '@tiptap/extension-code-block'
import { Image } from '@tiptap/extension-image'

/*
 * The nodes that pages and documents store beyond those of any other text: their names, attributes and
 * HTML. Each shows itself in plain words; an app gives one a view of its own with
 * `storedNode('video').extend({ addNodeView })`.
 */

type Attributes = Record<string, Partial<Attribute>>

const dataName = (name: string) =>
  name.startsWith('data-')
    ? name
    : `data-${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`

/** A text that is written only where there is one. */
const text = (name: string, html = dataName(name), plain?: string): Attributes => ({
  [name]: {
    default: null,
    parseHTML: (element) =>
      element.getAttribute(html) || (plain && element.getAttribute(plain)) || null,
    renderHTML: (held) => (held[name] ? { [html]: String(held[name]) } : {}),
  },
})

/** A text that is always written; an absent or empty one reads as the default. */
const filled = (name: string, fallback = ''): Attributes => ({
  [name]: {
    default: fallback,
    parseHTML: (element) => element.getAttribute(dataName(name)) || fallback,
    renderHTML: (held) => ({ [dataName(name)]: String(held[name] ?? fallback) }),
  },
})

const flag = (name: string, fallback: boolean, html = dataName(name)): Attributes => ({
  [name]: {
    default: fallback,
    parseHTML: (element) => (element.getAttribute(html) ?? String(fallback)) === 'true',
    renderHTML: (held) => ({ [html]: String(held[name] === true) }),
  },
})

const size = (plain?: string): Attributes => ({
  size: {
    default: 0,
    parseHTML: (element) =>
      Number(element.getAttribute('data-size') ?? (plain && element.getAttribute(plain))) || 0,
    renderHTML: ({ size: bytes }) => (bytes ? { 'data-size': String(bytes) } : {}),
  },
})

/** Where the suite's own store keeps the file. */
const storage: Attributes = {
  ...text('data-s3-key'),
  ...text('data-s3-app'),
  ...text('data-s3-workspace'),
}

/** How wide a picture or video is shown, in pixels, and on which side: "center" or "right". */
const layout: Attributes = {
  width: {
    default: null,
    parseHTML: (element) => Number.parseInt(element.getAttribute('width') ?? '', 10) || null,
    renderHTML: ({ width }) => (width ? { width: String(width) } : {}),
  },
  ...text('align', 'data-align'),
}

const media: Attributes = {
  ...text('url', 'data-url', 'url'),
  ...text('src', 'data-src', 'src'),
  ...text('mimeType', 'data-mime', 'mimeType'),
  ...text('name', 'data-name', 'name'),
  ...size('size'),
  ...storage,
  ...text('caption'),
}

interface Single {
  attributes: Attributes
  /** What stands for it in a line of text. */
  words: (attributes: Record<string, unknown>) => unknown
  isInline?: boolean
  priority?: number
}

const singles: Record<string, Single> = {
  // Tried before the others, whose elements could be taken for it.
  video: {
    attributes: { ...media, ...layout },
    words: ({ name, url }) => name ?? url ?? 'Video',
    priority: 1000,
  },
  audio: { attributes: media, words: ({ name, url }) => name ?? url ?? 'Audio' },
  file: {
    attributes: {
      ...text('url'),
      ...text('name'),
      ...text('mimeType', 'data-mime'),
      ...size(),
      previewExpanded: {
        default: false,
        parseHTML: (element) => element.getAttribute('data-preview') === '1',
        renderHTML: ({ previewExpanded }) => (previewExpanded ? { 'data-preview': '1' } : {}),
      },
      ...storage,
      ...text('caption'),
    },
    words: ({ name }) => name ?? 'File',
  },
  bookmark: {
    attributes: { ...text('url'), ...text('title'), ...text('description'), ...text('favicon') },
    words: ({ title, url }) => title ?? url ?? 'Bookmark',
  },
  columns: {
    attributes: {
      columnCount: {
        default: 2,
        parseHTML: (element) => Number(element.getAttribute('data-column-count')) || 2,
        renderHTML: ({ columnCount }) => ({ 'data-column-count': String(columnCount) }),
      },
      contents: {
        default: [],
        parseHTML: (element) => readTexts(element.getAttribute('data-contents')),
        renderHTML: ({ contents }) => ({ 'data-contents': JSON.stringify(contents) }),
      },
    },
    words: ({ contents }) => (Array.isArray(contents) ? contents.join(' | ') : ''),
  },
  equation: { attributes: text('latex'), words: ({ latex }) => latex ?? 'Equation' },
  diagram: { attributes: text('source'), words: ({ source }) => source ?? 'Diagram' },
  emoji: { attributes: text('emoji'), words: ({ emoji }) => emoji ?? '🙂' },
  button: {
    attributes: {
      ...filled('label', 'Button'),
      ...filled('actionType', 'insert_text'),
      ...filled('actionValue'),
      ...text('pageId'),
    },
    words: ({ label }) => label,
  },
  inlineDatabase: { attributes: text('databaseId'), words: () => 'Table' },
  breadcrumb: { attributes: {}, words: () => 'Breadcrumb' },
  pageLink: { attributes: text('pageId'), words: () => 'Page' },
  pageMention: { attributes: text('pageId'), words: () => 'Page', isInline: true },
  formField: {
    attributes: {
      ...filled('fieldId'),
      ...filled('fieldType', 'text'),
      ...filled('label'),
      ...filled('recipientId'),
      ...filled('recipientColor', '#6366f1'),
      ...flag('required', false),
      ...filled('placeholder'),
      ...filled('options'),
      ...filled('value'),
    },
    words: ({ label, fieldType }) => label || fieldType,
    isInline: true,
  },
  variable: {
    attributes: text('variableName'),
    words: ({ variableName }) => `{{${variableName}}}`,
    isInline: true,
  },
}

function readTexts(json: string | null): string[] {
  try {
    const list: unknown = JSON.parse(json ?? '[]')
    return Array.isArray(list) ? list.map(String) : []
  } catch {
    return []
  }
}

function single(name: string, { attributes, words, isInline = false, priority }: Single): Node {
  const tag = isInline ? 'span' : 'div'
  return Node.create({
    name,
    group: isInline ? 'inline' : 'block',
    inline: isInline,
    atom: true,
    ...(priority && { priority }),
    addAttributes: () => attributes,
    parseHTML: () => [{ tag: `${tag}[data-type="${name}"]` }],
    renderHTML: ({ node, HTMLAttributes }) => [
      tag,
      mergeAttributes({ 'data-type': name, class: 'stored-node' }, HTMLAttributes),
      String(words(node.attrs)),
    ],
    renderText: ({ node }) => String(words(node.attrs)),
  })
}

/** A box around other blocks or lines. */
const box = (name: string, config: Partial<NodeConfig>): Node =>
  Node.create({
    name,
    defining: true,
    parseHTML: () => [{ tag: `div[data-type="${name}"]` }],
    renderHTML: ({ HTMLAttributes }) => [
      'div',
      mergeAttributes({ 'data-type': name }, HTMLAttributes),
      0,
    ],
    ...config,
  })

/** An empty icon was taken away; an absent one was never chosen. */
function iconOf(element: HTMLElement): string | null {
  const icon = element.getAttribute('data-icon') ?? '💡'
  return icon === '' || icon === 'null' ? null : icon
}

const callout = box('callout', {
  group: 'block',
  content: 'inline*',
  // The framework takes an attribute that is read as null for one that is missing, so the rule reads it.
  parseHTML: () => [
    { tag: 'div[data-type="callout"]', getAttrs: (element) => ({ icon: iconOf(element) }) },
  ],
  addAttributes: () => ({
    icon: {
      default: '💡',
      parseHTML: () => undefined,
      renderHTML: ({ icon }) => ({ 'data-icon': icon ?? '' }),
    },
    ...filled('color', 'default'),
    ...text('id', 'data-id'),
  }),
})

const codeBlock = CodeBlock.extend({
  addAttributes() {
    const prefix = this.options.languageClassPrefix ?? 'language-'
    return {
      language: {
        default: 'plaintext',
        parseHTML: (element) =>
          element.getAttribute('data-language') ||
          [...(element.firstElementChild?.classList ?? [])]
            .find((name) => name.startsWith(prefix))
            ?.slice(prefix.length) ||
          'plaintext',
        renderHTML: ({ language }) => ({ 'data-language': language }),
      },
      ...flag('wrap', true),
      ...flag('showLineNumbers', false, 'data-line-numbers'),
      ...text('caption'),
      ...flag('languageLocked', false),
    }
  },
})

const image = Image.extend({
  addAttributes() {
    return { ...this.parent?.(), ...storage, ...layout, ...text('caption') }
  },
})

export const storedNodes: readonly AnyExtension[] = [
  callout,
  box('toggle', {
    group: 'block',
    content: 'toggleSummary toggleContent',
    isolating: true,
    addAttributes: () => flag('expanded', true),
  }),
  box('toggleSummary', { content: 'block*' }),
  box('toggleContent', { content: 'block+' }),
  ...Object.entries(singles).map(([name, spec]) => single(name, spec)),
  codeBlock,
  image,
]

/** One of them, to be given a view. */
export function storedNode(name: string): Node {
  const found = storedNodes.find((node) => node.name === name)
  if (!found) throw new Error(`No stored node is called "${name}"`)
  return found as Node
}
