/*
 * Lets somebody choose a picture, set a text or logo mark on it and download the result. The
 * controls change one settings object; an effect draws from a settled copy of it and puts the
 * finished canvas on the stage. That same canvas is kept as the result, so the download is what
 * was shown. Without a picture, a drop area takes the place of all this.
 */
import { Download, ImageUp } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { saveFile } from '#core/files/saveFile.ts'
import { svgAddress } from '#core/files/svgAddress.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { useActiveBrandLogo } from '../logos/activeLogo.ts'
import { pngOf } from '../parts/drawSvg.ts'
import { applyWatermark, type WatermarkSettings } from './applyWatermark.ts'
import { markPositions } from './placeMark.ts'

const pictures = 'image/png,image/jpeg,image/webp'
const colors = ['#ffffff', '#171717', '#dc2626', '#2f55b7']

/** Marks a picture with a text or a logo. It never leaves this device. */
export default function WatermarkTool() {
  const { currentWorkspace } = useWorkspace()
  const { activeLogo } = useActiveBrandLogo()
  const [fileName, setFileName] = useState('picture')
  // The function runs for the first render alone, so a later change of workspace does not
  // overwrite the text. An empty company name gives "Draft".
  const [settings, setSettings] = useState<WatermarkSettings>(() => ({
    baseImage: undefined,
    mode: 'text',
    text: companyNameOf(currentWorkspace) || 'Draft',
    textColor: '#ffffff',
    textSize: 60,
    watermarkImage: undefined,
    imageWidth: 20,
    opacity: 50,
    angle: 0,
    tiled: false,
    position: 'bottom-right',
  }))
  // Merges into the latest held settings, so two changes in quick succession both count.
  const change = (changed: Partial<WatermarkSettings>) =>
    setSettings((held) => ({ ...held, ...changed }))
  const own = activeLogo ? svgAddress(activeLogo.svg_code) : undefined
  // A logo chosen by hand goes before the brand's active one. The latter stays out of the
  // settings, so it can still arrive after the first render.
  const watermarkImage = settings.watermarkImage ?? own
  // The controls read the settings directly and the drawing reads this copy, so a slider need not
  // wait for the canvas.
  const shown = useSettled(settings, 60)
  // React renders no children into this element, which leaves the effect free to replace its
  // content by hand.
  const stage = useRef<HTMLDivElement>(null)
  const [result, setResult] = useState<HTMLCanvasElement>()

  useEffect(() => {
    if (!shown.baseImage) return
    // Drawings may finish out of order. If opacity goes from 50 to 60 and the drawing for 50 ends
    // last, the cleanup has already marked it unwanted and it is dropped.
    let isWanted = true
    void applyWatermark({ ...shown, watermarkImage }).then((canvas) => {
      // Where nothing could be drawn, the canvas before it stays on the stage.
      if (!isWanted || !canvas) return
      canvas.className = 'max-h-[70vh] max-w-full rounded-lg border'
      stage.current?.replaceChildren(canvas)
      setResult(canvas)
    })
    return () => {
      isWanted = false
    }
  }, [shown, watermarkImage])

  if (!settings.baseImage) {
    return (
      <FileDrop
        accept={pictures}
        title="Drop the picture to mark here, or choose one"
        hint="PNG, JPEG or WebP. It stays on this device."
        onFiles={([file]) => {
          // The list can be empty, and then there is nothing to open.
          if (!file) return
          // Takes off the last ending alone: "holiday.2.png" becomes "holiday.2" and is saved as
          // "holiday.2-watermarked.png".
          setFileName(file.name.replace(/\.[^.]*$/, ''))
          change({ baseImage: URL.createObjectURL(file) })
        }}
      />
    )
  }
  // Called as a plain function, not used as a component: a component defined in here would be a
  // new type at each render, and its slider would be mounted anew in the middle of a drag.
  const slider = (
    label: string,
    key: 'textSize' | 'imageWidth' | 'opacity' | 'angle',
    min: number,
    max: number,
  ) => (
    <Field label={label}>
      <Slider
        aria-label={label}
        min={min}
        max={max}
        value={settings[key]}
        onValueChange={(value) => change({ [key]: value })}
      />
    </Field>
  )
  // Opacity and angle apply to both kinds of mark. The place is hidden for a tiled mark, as the
  // tiles cover the picture and the drawing then doesn't ask for a position.
  return (
    <div className="grid grid-cols-1 items-start gap-5 @2xl/view:grid-cols-[1fr_19rem]">
      <div ref={stage} className="grid min-h-60 place-items-center" />
      <Card className="flex flex-col gap-4">
        <SegmentedControl
          label="Mark"
          value={settings.mode}
          onValueChange={(mode) => change({ mode })}
          options={[
            { value: 'text', label: 'Text' },
            { value: 'image', label: 'Logo' },
          ]}
        />
        {settings.mode === 'text' ? (
          <>
            <Field label="Text">
              <Input value={settings.text} onValueChange={(text) => change({ text })} />
            </Field>
            <ColorPalette
              label="Colour of the text"
              presets={colors}
              value={settings.textColor}
              onChange={(textColor) => change({ textColor })}
            />
            {slider('Size', 'textSize', 10, 200)}
          </>
        ) : (
          <>
            {watermarkImage && (
              <img src={watermarkImage} alt="Logo" className="mx-auto h-16 object-contain" />
            )}
            <FileDrop
              accept={pictures}
              title={watermarkImage ? 'Another logo' : 'Choose a logo'}
              onFiles={([file]) => file && change({ watermarkImage: URL.createObjectURL(file) })}
            />
            {slider('Width', 'imageWidth', 2, 100)}
          </>
        )}
        {slider('Opacity', 'opacity', 5, 100)}
        {slider('Angle', 'angle', -90, 90)}
        <Switch
          label="All over the picture"
          checked={settings.tiled}
          onCheckedChange={(tiled) => change({ tiled })}
        />
        {!settings.tiled && (
          <Field label="Place">
            <Select
              value={settings.position}
              onValueChange={(position) => change({ position })}
              options={[...markPositions]}
            />
          </Field>
        )}
        <Button
          disabled={!result}
          onClick={async () => {
            if (result) saveFile(`${fileName}-watermarked.png`, await pngOf(result))
          }}
        >
          <Download aria-hidden /> Download
        </Button>
        <Button
          variant="outline"
          onClick={() => {
            // Disables the download until the next picture has been drawn. The other settings
            // stay, so several pictures can get the same mark.
            setResult(undefined)
            change({ baseImage: undefined })
          }}
        >
          <ImageUp aria-hidden /> Another picture
        </Button>
      </Card>
    </div>
  )
}
