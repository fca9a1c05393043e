import { Card } from '#core/ui/Card.tsx'
import { fontFamily, fonts, useFonts } from './fonts.ts'

const names = fonts.map(({ name }) => name)

/** Fonts for what people make: `fontFamily(name)` for a style, and `useFonts` or `loadFonts` to have them here. */
export default function Fonts() {
  useFonts(names)
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(18rem,1fr))] gap-3">
      {fonts.map(({ name, kind }) => (
        <Card key={name} style={{ fontFamily: fontFamily(name) }}>
          <p className="font-sans text-muted-foreground text-xs">{kind}</p>
          <p className="font-bold text-xl">{name}</p>
          <p>Grüße aus Łódź: 12,345.67 €</p>
        </Card>
      ))}
    </div>
  )
}
