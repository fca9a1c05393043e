/*
 * Lets a user design a website icon and download it in the chosen sizes. The component holds the
 * design, the choice between logo and letters, an optional background colour and the set of
 * selected file names. On each render it joins these into one complete design, which goes to the
 * large preview, to the small tiles and to the export. The sections below hold no state: they show
 * the sizes of one category and report clicks by file name to the parent, which changes the set.
 */
import {
  Apple,
  AppWindow,
  Check,
  Download,
  type LucideIcon,
  Scissors,
  Share2,
  Smartphone,
} from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { useActiveBrandLogo } from '../logos/activeLogo.ts'
import { exportFaviconBundle } from './exportFavicons.ts'
import { FaviconTile } from './FaviconTile.tsx'
import {
  categoryHeading,
  type FaviconCategory,
  type FaviconDesign,
  faviconSizes,
} from './faviconSizes.ts'

/**
 * Sections appear in this order. Each id picks its entries from faviconSizes, so a size whose
 * category is not listed here would be selected from the start but have no row to switch it off.
 */
const categories: { id: FaviconCategory; icon: LucideIcon; color: string }[] = [
  { id: 'favicon', icon: AppWindow, color: '#3b82f6' },
  { id: 'apple', icon: Apple, color: '#737373' },
  { id: 'android', icon: Smartphone, color: '#16a34a' },
  { id: 'pwa', icon: Scissors, color: '#a855f7' },
  { id: 'og', icon: Share2, color: '#ea580c' },
]
/**
 * Offered for the letters and for the background alike.
 */
const colors = [
  '#ffffff',
  '#171717',
  '#2f55b7',
  '#0e7490',
  '#15803d',
  '#ea580c',
  '#db2777',
  '#7c3aed',
]

/** Everything that a website needs of its icon, from a few letters or the company's logo. */
export default function FaviconGenerator() {
  const { currentWorkspace } = useWorkspace()
  const { activeLogo } = useActiveBrandLogo()
  // The background colour is left out because it is worked out on each render. The first letter is
  // taken by spreading the name, which splits by code points and keeps a sign outside the basic
  // range whole. The fallback 'A' ensures that there is a first sign even without a company name.
  // This runs on the first render only.
  const [design, setDesign] = useState<Omit<FaviconDesign, 'backgroundColor'>>(() => ({
    letters: [...(companyNameOf(currentWorkspace) || 'A')][0]!.toUpperCase(),
    textColor: '#ffffff',
    hasBackground: true,
    shape: 'rounded-square',
  }))
  // Has no effect while there is no active logo: the letters are shown then, and the switch is
  // hidden.
  const [usesLogo, setUsesLogo] = useState(true)
  // Stays undefined until somebody picks a colour, so the default can still follow the change
  // between logo and letters. A picked colour holds for both.
  const [ownGround, setOwnGround] = useState<string>()
  // Starts with all sizes. Entries are known by name alone across the categories, so each name in
  // faviconSizes has to be unique.
  const [selected, setSelected] = useState<ReadonlySet<string>>(
    () => new Set(faviconSizes.map(({ name }) => name)),
  )
  // Builds on the design of the current render, so fields that change together belong in one call:
  // a second call in the same event would start from the old design and undo the first.
  const change = (changed: Partial<typeof design>) => setDesign({ ...design, ...changed })
  // Undefined when the logo is switched off or missing, which also brings back the fields for the
  // letters.
  const mark = usesLogo ? activeLogo?.svg_code : undefined
  // Most logos are drawn for paper.
  const backgroundColor = ownGround ?? (mark ? '#ffffff' : '#2f55b7')
  // Preview, tiles and export share this object, so the download is made with the settings on
  // screen.
  const shown: FaviconDesign = { ...design, mark, backgroundColor }
  return (
    <div className="grid grid-cols-1 items-start gap-5 @2xl/view:grid-cols-[20rem_1fr]">
      <Card className="flex flex-col gap-4">
        <div className="grid h-36 place-items-center rounded-md bg-muted">
          <FaviconTile design={shown} size={96} />
        </div>
        {activeLogo && (
          <Switch label="The brand logo" checked={usesLogo} onCheckedChange={setUsesLogo} />
        )}
        {!mark && (
          <>
            <Field label="Letters">
              <Input
                maxLength={3}
                value={design.letters}
                onValueChange={(letters) => change({ letters })}
              />
            </Field>
            <Field label="Their colour">
              <ColorPalette
                label="Colour of the letters"
                presets={colors}
                value={design.textColor}
                onChange={(textColor) => change({ textColor })}
              />
            </Field>
          </>
        )}
        <Switch
          label="Background"
          checked={design.hasBackground}
          onCheckedChange={(hasBackground) => change({ hasBackground })}
        />
        {design.hasBackground && (
          <>
            <Field label="Background colour">
              <ColorPalette
                label="Background colour"
                presets={colors}
                value={backgroundColor}
                onChange={setOwnGround}
              />
            </Field>
            <Field label="Shape">
              <SegmentedControl
                label="Shape"
                value={design.shape}
                onValueChange={(shape) => change({ shape })}
                options={[
                  { value: 'rounded-square', label: 'Rounded' },
                  { value: 'squircle', label: 'Squircle' },
                  { value: 'circle', label: 'Circle' },
                  { value: 'square', label: 'Square' },
                ]}
              />
            </Field>
          </>
        )}
        <Button onClick={() => exportFaviconBundle(selected, shown)}>
          <Download aria-hidden /> Download the bundle
        </Button>
      </Card>
      <div className="flex flex-col gap-4">
        {categories.map((category) => (
          <FaviconCategorySection
            key={category.id}
            {...category}
            design={shown}
            selected={selected}
            onToggle={(name) =>
              setSelected((held) => {
                // The held set is copied, since React would not render again for the same set
                // changed in place. delete tells whether the name was there: if it was, it is now
                // off, and if not, it is added.
                const next = new Set(held)
                if (!next.delete(name)) next.add(name)
                return next
              })
            }
          />
        ))}
      </div>
    </div>
  )
}

interface FaviconCategorySectionProps {
  id: FaviconCategory
  icon: LucideIcon
  /**
   * Colours the heading's icon only; the tiles take their colours from the design.
   */
  color: string
  design: FaviconDesign
  /**
   * Holds the names from all categories, not just those of this section.
   */
  selected: ReadonlySet<string>
  onToggle: (name: string) => void
}

/**
 * Lists one category as buttons that switch a size on or off. Tiles are drawn at most 48 large, so
 * a size of 16 stays 16 while 180 is shown at 48. The 'og' category is handled apart, because its
 * picture is 1200×630 and a single size can't describe it: its tile is always 48 and its label is
 * fixed.
 */
function FaviconCategorySection({
  id,
  icon: Icon,
  color,
  design,
  selected,
  onToggle,
}: FaviconCategorySectionProps) {
  const entries = faviconSizes.filter(({ category }) => category === id)
  // Counted among this section's entries, because the set spans all categories. With 2 of 3
  // entries selected the badge reads 2/3.
  const count = entries.filter(({ name }) => selected.has(name)).length
  return (
    <Card className="p-2">
      <h2 className="flex items-center gap-2 px-2 pt-1 pb-2 font-medium">
        <Icon aria-hidden className="size-4" style={{ color }} />
        {categoryHeading(id)}
        <Badge>
          {count}/{entries.length}
        </Badge>
      </h2>
      {entries.map(({ name, size, description }) => {
        const isSelected = selected.has(name)
        return (
          <button
            key={name}
            type="button"
            aria-pressed={isSelected}
            onClick={() => onToggle(name)}
            className={cn(
              'flex w-full items-center gap-3 rounded-md px-2 py-1.5 text-left hover:bg-muted',
              !isSelected && 'opacity-50',
            )}
          >
            <span className="grid w-12 place-items-center">
              <FaviconTile design={design} size={id === 'og' ? 48 : Math.min(size, 48)} />
            </span>
            <span className="min-w-0 flex-1">
              <span className="block truncate">{name}</span>
              <span className="block truncate text-muted-foreground text-xs">
                {id === 'og' ? '1200×630' : `${size}×${size}`} · {description}
              </span>
            </span>
            <span
              className={cn(
                'grid size-5 place-items-center rounded-full border',
                isSelected && 'border-primary-fill bg-primary-fill text-white',
              )}
            >
              {isSelected && <Check aria-hidden className="size-3" />}
            </span>
          </button>
        )
      })}
    </Card>
  )
}
