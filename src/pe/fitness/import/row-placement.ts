import { strip } from '../sheets/cell-text.ts'
import { GRADE_SHEET } from '../sheets/score-sheets.ts'
import { type ClassReading, classOf, normalizeClass } from './classes.ts'

export interface GradeOptions {
  /** The sheet's grade where its name is none of the district's, and where that came from. */
  grade?: number | null | undefined
  gradeSource?: string | null | undefined
  fallbackGrade?: number | null | undefined
  /** What the teacher said about a grade that was only read from the sheet's name. */
  confirmedGrade?: number | null | undefined
}

/** What is known about the grade of a whole sheet. */
export interface SheetGrade {
  base: number | null
  source: string | null
  confirmed: number | null
}

/** Grade and class of one student, and how the import came by them. */
export interface Placement {
  grade: number | null
  class_no: number | null
  class_text: string
  _gradeSource: string | null
  _classSource: 'explicit' | 'sheet-inferred' | 'user-confirmed'
  _explicitGrade?: number
  _gradeConfirmation?: {
    originalGrade: number | null
    originalSource: 'sheet'
    classGrade: number | null
    selectedGrade: number
  }
  _classConfirmation?: {
    originalSource: 'sheet-inferred'
    originalGrade: number | null
    selectedGrade: number
    sourceText: string
    selectedText: string
  }
}

/** What a row says about its place. */
export interface PlaceCells {
  /** Nothing where the sheet has no class column. */
  cls: string | undefined
  /** Of the row's own grade column. */
  ownGrade: number | null
  /** The class cell begins with the grade's digit, though it looks like a bare class number. */
  gradeFirst: boolean
}

export function sheetGradeOf(sheetName: string, options: GradeOptions): SheetGrade {
  const named = GRADE_SHEET.get(sheetName)
  const source = named ? 'sheet' : options.gradeSource || (options.grade ? 'user' : null)
  const said = options.confirmedGrade ?? 0
  const counts = source === 'sheet' && Number.isInteger(said) && said >= 1 && said <= 14
  return {
    base: named || options.grade || options.fallbackGrade || null,
    source,
    confirmed: counts ? said : null,
  }
}

/** Null when the row has no class. */
export function placeRow(sheet: SheetGrade, cells: PlaceCells): Placement | null {
  const { base, source, confirmed } = sheet
  const { cls, ownGrade, gradeFirst } = cells
  const bare = source === 'sheet' && !ownGrade && !gradeFirst && isClassNumber(strip(cls))
  const reading = readClass(cells, bare ? (confirmed ?? base) : base)
  if (!reading) return null

  const placement: Placement = {
    grade: confirmed ?? base ?? reading.grade,
    class_no: reading.classNo,
    class_text: reading.text,
    _gradeSource: confirmed ? 'user-confirmed' : source,
    _classSource: bare ? (confirmed ? 'user-confirmed' : 'sheet-inferred') : 'explicit',
  }
  if (ownGrade) placement._explicitGrade = ownGrade
  if (!confirmed) return placement
  if (ownGrade) return { ...placement, grade: ownGrade, _gradeSource: 'header' }

  placement._gradeConfirmation = {
    originalGrade: base,
    originalSource: 'sheet',
    classGrade: bare ? null : reading.grade,
    selectedGrade: confirmed,
  }
  if (bare) {
    placement._classConfirmation = {
      originalSource: 'sheet-inferred',
      originalGrade: base,
      selectedGrade: confirmed,
      sourceText: cls ?? '',
      selectedText: reading.text,
    }
  }
  return placement
}

function readClass({ cls, gradeFirst }: PlaceCells, grade: number | null): ClassReading | null {
  if (cls === undefined) return grade ? { grade, classNo: null, text: `${grade}年级未分班` } : null
  const text = strip(cls)
  if (gradeFirst && grade && /^\d+$/.test(text)) return classOf(grade, text.slice(1))
  return normalizeClass(text, grade)
}

const isClassNumber = (text: string) => /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= 30
