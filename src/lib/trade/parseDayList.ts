/** The numbers of days in a text such as "3, 7, 14", as they were typed. What is none is left out. */
export const parseDayList = (text: string): number[] =>
  text
    .split(',')
    .map((part) => Number.parseInt(part.trim(), 10))
    .filter((days) => Number.isFinite(days) && days > 0)
