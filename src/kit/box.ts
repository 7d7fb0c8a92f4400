export interface Size {
  width: number
  height: number
}

/** A place on the screen, in CSS pixels. */
export interface Box extends Size {
  left: number
  top: number
}
