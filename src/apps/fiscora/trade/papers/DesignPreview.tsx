import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { localToday } from '#lib/day.ts'
import { changeDocumentTemplates, type DocumentTemplate } from '#lib/ledger/documentTemplates.ts'
import { invoiceDesignTemplates } from '#lib/ledger/invoiceDesign.ts'
import { samplePaper } from '#lib/trade/papers/samplePaper.ts'
import { writeTradePaperHtml } from '#lib/trade/papers/writeTradePaperHtml.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { inlineLogo } from './inlineLogo.ts'
import { DocumentPreviewFrame, DocumentThumbnail } from './previewFrames.tsx'

/** Writes a sample of a document in a look that isn't saved yet. */
function useSample(type: string) {
  const company = useActiveCompany()
  const address = company?.logo_url ?? null
  const { data: logo } = useQuery({
    queryKey: ['fiscora-inline-logo', address],
    enabled: address !== null,
    queryFn: async () => (await inlineLogo(address)) ?? null,
  })
  return (template: DocumentTemplate) => {
    const changed = changeDocumentTemplates(company?.settings, { types: { [type]: template } })
    const settings = { ...(company?.settings as object), ...changed }
    const paper = samplePaper({ ...company, settings }, type, localToday())
    if (logo && template.show_logo) paper.company.logo = logo
    return writeTradePaperHtml(paper)
  }
}

interface DesignPreviewProps {
  type: string
  template: DocumentTemplate
}

export function DesignPreview({ type, template }: DesignPreviewProps) {
  const write = useSample(type)
  return (
    <section aria-label="Preview" className="mt-4 overflow-hidden rounded-lg border">
      <DocumentPreviewFrame html={write(template)} />
    </section>
  )
}

interface DesignPickerProps extends DesignPreviewProps {
  onChange: (style: string) => void
}

/** The designs to choose from, each as the document would look in it. */
export function DesignPicker({ type, template, onChange }: DesignPickerProps) {
  const write = useSample(type)
  const designs = useMemo(
    () =>
      invoiceDesignTemplates.map((design) => ({
        ...design,
        template: { ...template, style: design.id },
      })),
    [template],
  )
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend.
    <div role="group" aria-label="Style" className="grid grid-cols-4 gap-3">
      {designs.map(({ id, name, description, template: own }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === template.style}
          aria-label={`${name} — ${description}`}
          title={description}
          onClick={() => onChange(id)}
          className={cn(
            'overflow-hidden rounded-md border bg-field text-left transition-colors hover:border-input',
            id === template.style && 'border-primary bg-primary-tint hover:border-primary',
          )}
        >
          <DocumentThumbnail title={name} html={write(own)} />
          <span className="block border-t px-3 py-1.5 font-medium">{name}</span>
        </button>
      ))}
    </div>
  )
}
