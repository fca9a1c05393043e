import { outsideAddress } from '#core/richText/blocks/media/fileAddress.ts'
import { readerViews as blockViews } from '#core/richText/blocks/readerViews.tsx'
import type { NodeViews } from '#core/richText/RichText.tsx'
import { textAttribute } from '#lib/richText/document.ts'
import { fieldTypeLabel } from '#lib/signing/fieldTypes.ts'

/** How a document looks to those who only read it, whose files come with addresses that open for them. */
export const readerViews: NodeViews = {
  ...blockViews((attributes) => ({ url: outsideAddress(attributes), isLoading: false })),
  variable: (node) => (
    <span className="rounded-sm bg-primary-tint px-1 text-primary">
      {textAttribute(node, 'variableName')?.replaceAll('_', ' ')}
    </span>
  ),
  formField: (node) => (
    <span
      className="inline-flex min-h-6 min-w-28 items-end rounded-sm border border-dashed px-1.5 text-xs"
      style={{
        borderColor: textAttribute(node, 'recipientColor'),
        // A signer's colour alone is too pale to read.
        color: `color-mix(in oklab, ${textAttribute(node, 'recipientColor') ?? 'currentColor'} 55%, var(--foreground))`,
      }}
    >
      {textAttribute(node, 'value') ??
        textAttribute(node, 'label') ??
        fieldTypeLabel(textAttribute(node, 'fieldType') ?? 'text')}
    </span>
  ),
  conditional: (_, children) => (
    <div className="border-input border-l-2 border-dashed pl-3">{children}</div>
  ),
  pageBreak: () => <hr className="border-dashed" />,
}
