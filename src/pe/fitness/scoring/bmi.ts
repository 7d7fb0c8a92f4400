import type { BmiWord } from '../items.ts'
import { type FitnessRecord, sexOf } from '../record.ts'
import { toTenth } from '../rounding.ts'
import type { BmiZone } from '../tables/derive-data.ts'
import { PE_DERIVE } from '../tables/derive-data.ts'

type Measure = number | null | undefined

/** The unrounded BMI, the one to judge: rounding first moves students across zones. */
export function calcBmiRaw(heightCm: Measure, weightKg: Measure): number | null {
  if (heightCm == null || weightKg == null || heightCm <= 0) return null
  const metres = heightCm / 100
  return weightKg / metres / metres
}

/** The BMI as shown, rounded to one decimal. */
export function calcBmi(heightCm: Measure, weightKg: Measure): number | null {
  const bmi = calcBmiRaw(heightCm, weightKg)
  return bmi === null ? null : toTenth(bmi)
}

export function bmiZonesOf(
  gender: FitnessRecord['gender'],
  grade: FitnessRecord['grade'],
): readonly BmiZone[] | null {
  const sex = sexOf(gender)
  if (sex === null || grade == null) return null
  return PE_DERIVE.bmiZones[sex][grade] ?? PE_DERIVE.bmiZonesUniversity[sex][grade] ?? null
}

/** The score and word of the zone that a BMI falls in. */
export function judgeBmi(
  gender: FitnessRecord['gender'],
  grade: FitnessRecord['grade'],
  bmi: Measure,
): { score: number; grade: BmiWord } | null {
  if (bmi == null) return null
  const zone = bmiZonesOf(gender, grade)
    ?.filter(([bound]) => bound <= bmi)
    .at(-1)
  return zone ? { score: zone[1], grade: zone[2] } : null
}
