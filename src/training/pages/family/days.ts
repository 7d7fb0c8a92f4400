/** Such as 3月5日, for a YYYY-MM-DD. */
export const monthAndDay = (day: string): string => `${Number(day.slice(5, 7))}月${Number(day.slice(8))}日`
