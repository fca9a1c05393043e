import { ClipboardCopy, FileCode2, Image } from 'lucide-react'
import type { RefObject } from 'react'
import { MenuItem } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import { copyChartToClipboard, exportChartAsPng, exportChartAsSvg } from './chartExports.ts'

interface ChartPictureItemsProps {
  /** What is drawn, without its frame. */
  chart: RefObject<HTMLElement | null>
  name: string
}

/** Takes a chart out of the app, as a picture. */
export function ChartPictureItems({ chart, name }: ChartPictureItemsProps) {
  const fileName = name.trim().replace(/[\\/:*?"<>|]+/g, '-') || 'chart'
  const take = (run: (element: HTMLElement) => Promise<void>, success?: string) => async () => {
    if (!chart.current) return
    try {
      await run(chart.current)
      if (success) toast.success(success)
    } catch {
      toast.error('The picture could not be made', {
        description: 'Try again, or choose another format.',
      })
    }
  }
  return (
    <>
      <MenuItem
        icon={ClipboardCopy}
        onClick={take(copyChartToClipboard, 'Picture copied to the clipboard')}
      >
        Copy as picture
      </MenuItem>
      <MenuItem
        icon={Image}
        onClick={take((element) => exportChartAsPng(element, `${fileName}.png`))}
      >
        Save as PNG
      </MenuItem>
      <MenuItem
        icon={FileCode2}
        onClick={take((element) => exportChartAsSvg(element, `${fileName}.svg`))}
      >
        Save as SVG
      </MenuItem>
    </>
  )
}
