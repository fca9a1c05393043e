import { Check, Copy, Download, Library } from 'lucide-react'
import { type ComponentType, useState } from 'react'
import { useSkin } from '#core/theme/SkinProvider.tsx'
import type { Skin } from '#core/theme/skins.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { PageHeader } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { SaveThemeDialog } from '../library/SaveThemeDialog.tsx'
import { saveJson, skinFileName, skinText } from '../skinFiles.ts'
import { BrandingSection } from './BrandingSection.tsx'
import { ColorsSection } from './ColorsSection.tsx'
import { EffectsSection } from './EffectsSection.tsx'
import { ShapesSection } from './ShapesSection.tsx'
import { TypographySection } from './TypographySection.tsx'

export interface SectionProps {
  skin: Skin
  onChange: (changed: Partial<Skin>) => void
}

const sections: {
  id: string
  title: string
  description: string
  content: ComponentType<SectionProps>
}[] = [
  {
    id: 'colors',
    title: 'Colors',
    description: 'Primary color and palette',
    content: ColorsSection,
  },
  {
    id: 'typography',
    title: 'Typography',
    description: 'Fonts and text styling',
    content: TypographySection,
  },
  {
    id: 'shapes',
    title: 'Shapes',
    description: 'Border radius and corners',
    content: ShapesSection,
  },
  {
    id: 'effects',
    title: 'Effects',
    description: 'Glass, shadows, and animations',
    content: EffectsSection,
  },
  {
    id: 'branding',
    title: 'Branding',
    description: 'Logo and app name',
    content: BrandingSection,
  },
]

/** One's own look, section by section. The page itself is the preview. */
export default function SkinEditor() {
  const { skin, canChoose, updateSkin } = useSkin()
  const [isCopied, setCopied] = useState(false)
  const [isSaving, setSaving] = useState(false)
  const copy = async () => {
    if (!(await copyText(skinText(skin), 'Skin copied to clipboard'))) return
    setCopied(true)
    setTimeout(() => setCopied(false), 2000)
  }
  return (
    <div className="flex max-w-3xl flex-col gap-4">
      <PageHeader
        title={skin.name}
        description="What you change here shows everywhere, for you alone."
        actions={
          <>
            <Button variant="outline" onClick={copy}>
              {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />} Copy
            </Button>
            <Button
              variant="outline"
              onClick={() => {
                saveJson(skinFileName(skin.name, 'skin'), skinText(skin))
                toast.success('Skin exported successfully')
              }}
            >
              <Download aria-hidden /> Export
            </Button>
            <Button onClick={() => setSaving(true)}>
              <Library aria-hidden /> Save to library
            </Button>
          </>
        }
      />
      {!canChoose && (
        <Notice>The same look for everyone: whoever runs this system has chosen it.</Notice>
      )}
      <fieldset disabled={!canChoose} className="flex flex-col gap-3">
        {sections.map(({ id, title, description, content: Content }) => (
          <Card key={id} className="py-2">
            <Collapsible
              defaultOpen={id === 'colors'}
              title={
                <span className="py-1">
                  {title}
                  <span className="block font-normal text-muted-foreground text-xs">
                    {description}
                  </span>
                </span>
              }
            >
              <Content skin={skin} onChange={updateSkin} />
            </Collapsible>
          </Card>
        ))}
      </fieldset>
      {isSaving && <SaveThemeDialog onClose={() => setSaving(false)} />}
    </div>
  )
}
