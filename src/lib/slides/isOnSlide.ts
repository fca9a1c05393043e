import { around, type TurnedBox } from '../shapes/box.ts'

/** Whether anything of a box is seen on a slide. What stands beside it was put aside. */
export function isOnSlide(box: TurnedBox): boolean {
  const { x, y, width, height } = around(box)
  return x < 1920 && y < 1080 && x + width > 0 && y + height > 0
}
