/** The colours that a tag can have. */
export { shadeNames as TAG_COLORS, shadeOf } from '#core/ui/shades.ts'
