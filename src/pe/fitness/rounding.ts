/** Rounds to one decimal, halves upwards. */
export const toTenth = (value: number) => Math.round(value * 10) / 10

/** Rounds to two decimals, halves upwards. */
export const toHundredth = (value: number) => Math.round(value * 100) / 100
