/*
 * The editor for the logo's forms: a large stage shows the chosen form, a row of small buttons
 * switches between forms, and a card of controls changes the settings. Settings come from
 * useBrandLook and go back through its change function, so stage, buttons and controls all draw
 * from the same values. Only the chosen form and the half-typed name are kept here. The download
 * takes the picture from the stage.
 */
import { Download } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { downloadElementAsPng } from '#core/files/elementImage.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWidth } from '#core/ui/useWidth.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { type SchemeId, schemes, shapes, useBrandLook, type VariantSettings } from './brandLook.ts'
import { LogoVariant, logoVariants, type VariantId } from './LogoVariant.tsx'

/**
 * Presets for the ground behind the mark, offered while that ground is filled.
 */
const grounds = ['#eef2ff', '#2f55b7', '#15803d', '#ea580c', '#db2777', '#7c3aed', '#171717']

/** The logo in its forms, and how mark and name stand together. */
export default function VariantView() {
  // The notice about a missing logo also waits for isLoading, or it would flash up before the logo
  // has arrived.
  const { settings, markup, isLoading, change } = useBrandLook()
  const [id, setId] = useState<VariantId>('primary')
  // Wraps the logo alone and lies inside the coloured area. The scheme's ground therefore doesn't
  // get into the PNG, which stays transparent around the logo.
  const stage = useRef<HTMLDivElement>(null)
  const download = async () => {
    if (!stage.current) return
    try {
      // The form's id is part of the name: "Acme" stacked gives "acme-vertical.png".
      await downloadElementAsPng(stage.current, `${settings.brandName.toLowerCase()}-${id}.png`, {
        backgroundColor: 'transparent',
        padding: 0,
      })
    } catch {
      toast.error('Export failed')
    }
  }
  return (
    <div className="grid grid-cols-1 items-start gap-5 @2xl/view:grid-cols-[1fr_20rem]">
      <div className="flex flex-col gap-3">
        {!isLoading && !markup && (
          <Notice>
            No brand logo is chosen yet, so a drawing stands in. Choose one under “Logos”.
          </Notice>
        )}
        <div
          style={{ background: schemes[settings.scheme].ground }}
          className="grid min-h-80 place-items-center overflow-auto rounded-lg border p-8"
        >
          <div ref={stage}>
            <LogoVariant id={id} settings={settings} markup={markup} />
          </div>
        </div>
        <div className="grid grid-cols-3 gap-2 @lg/view:grid-cols-5">
          {logoVariants.map((variant) => (
            <button
              key={variant.id}
              type="button"
              aria-pressed={variant.id === id}
              onClick={() => setId(variant.id)}
              className={cn(
                'flex h-32 flex-col items-center rounded-lg border bg-card p-2 hover:bg-muted',
                variant.id === id && 'border-primary',
              )}
            >
              <SmallVariant id={variant.id} settings={settings} markup={markup} />
              <span className="text-xs">{variant.label}</span>
            </button>
          ))}
        </div>
      </div>
      <VariantControls settings={settings} onChange={change}>
        <Button onClick={download}>
          <Download aria-hidden /> Download PNG
        </Button>
      </VariantControls>
    </div>
  )
}

interface SmallVariantProps {
  id: VariantId
  settings: VariantSettings
  markup: string | undefined
}

/** A long name is drawn smaller, so that all of it fits. */
function SmallVariant({ id, settings, markup }: SmallVariantProps) {
  // State rather than a ref: setting it renders again once the element exists, and useWidth then
  // gets the element to measure.
  const [room, setRoom] = useState<HTMLElement | null>(null)
  const width = useWidth(room)
  const { length } = settings.brandName
  // A rough guess at the width in pixels, by the number of characters. The name alone is set
  // larger and in wider capitals, hence 17 for each; other forms allow 60 for the mark and the
  // gap, and 8 for each. Ten characters need 170 or 140, so a room of 85 gives a zoom of 0.5 or
  // about 0.61. The cap of 0.7 keeps short names from growing, and also catches an empty name,
  // where the division by 0 gives Infinity. Until a width is known, 100 is assumed.
  const needed = id === 'wordmark' ? 17 * length : 60 + 8 * length
  return (
    <span
      ref={setRoom}
      style={{ background: schemes.own.ground }}
      className="mb-1.5 flex w-full flex-1 overflow-hidden rounded-md"
    >
      <span
        style={{ zoom: Math.min(0.7, (width || 100) / needed) }}
        className="grid w-full place-items-center"
      >
        <LogoVariant
          id={id}
          settings={{ ...settings, scheme: 'own' }}
          markup={markup}
          mode="small"
        />
      </span>
    </span>
  )
}

interface VariantControlsProps {
  settings: VariantSettings
  /**
   * Gets just the fields that changed, so each control can report its own without knowing the
   * others.
   */
  onChange: (changed: Partial<VariantSettings>) => void
  children: ReactNode
}

/**
 * Keeps no settings itself: each control shows the value handed in and reports a change at once,
 * so the stage follows while a slider moves. Colour and shape of the ground are offered only while
 * the ground is filled, as they have no visible effect without a fill. The children, here the
 * download button, end the card.
 */
function VariantControls({ settings, onChange, children }: VariantControlsProps) {
  /** While it is cleared to be written anew, the company's name doesn't come back into the field. */
  const [typed, setTyped] = useState<string>()
  // The key is limited to the settings that are plain numbers, and becomes the name of the one
  // field reported. The mark's range ends at 100 because it is a percentage of the box, and more
  // would stick out. Letter spacing may be negative to draw letters together; the form with the
  // name alone adds 4, so there it runs from 2 to 16.
  const slider = (
    label: string,
    key: 'size' | 'markScale' | 'letterSpacing',
    min: number,
    max: number,
  ) => (
    <Field label={label}>
      <Slider
        aria-label={label}
        min={min}
        max={max}
        value={settings[key]}
        onValueChange={(value) => onChange({ [key]: value })}
      />
    </Field>
  )
  return (
    <Card className="flex flex-col gap-4">
      <Field label="Name">
        <Input
          maxLength={60}
          value={typed ?? settings.brandName}
          onValueChange={(brandName) => {
            // The typed text is kept beside the setting. The field reads it with ??, so an empty
            // string still counts as typed and the field stays empty. Leaving the field drops it,
            // and the name from the settings shows again.
            setTyped(brandName)
            onChange({ brandName })
          }}
          onBlur={() => setTyped(undefined)}
        />
      </Field>
      <Field label="Colours">
        <Select
          value={settings.scheme}
          onValueChange={(scheme) => onChange({ scheme })}
          options={Object.entries(schemes).map(([value, { label }]) => ({
            value: value as SchemeId,
            label,
          }))}
        />
      </Field>
      <Field label="Weight">
        <SegmentedControl
          label="Weight"
          value={settings.fontWeight}
          onValueChange={(fontWeight) => onChange({ fontWeight })}
          options={[
            { value: '400', label: 'Regular' },
            { value: '600', label: 'Semibold' },
            { value: '800', label: 'Heavy' },
          ]}
        />
      </Field>
      {slider('Size', 'size', 60, 240)}
      {slider('Mark', 'markScale', 30, 100)}
      {slider('Letter spacing', 'letterSpacing', -2, 12)}
      <Field label="Ground of the mark">
        <SegmentedControl
          label="Ground of the mark"
          value={settings.backgroundMode}
          onValueChange={(backgroundMode) => onChange({ backgroundMode })}
          options={[
            { value: 'none', label: 'None' },
            { value: 'solid', label: 'Filled' },
          ]}
        />
      </Field>
      {settings.backgroundMode === 'solid' && (
        <>
          <ColorPalette
            label="Colour of the ground"
            presets={grounds}
            value={settings.backgroundColor}
            onChange={(backgroundColor) => onChange({ backgroundColor })}
          />
          <Field label="Shape">
            <Select
              value={settings.shape}
              onValueChange={(shape) => onChange({ shape })}
              options={optionsOf(shapes)}
            />
          </Field>
        </>
      )}
      {children}
    </Card>
  )
}
