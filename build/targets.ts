/** The oldest web views on teachers' phones; the build lowers scripts and styles to what these know. */
export const browserTargets = ['chrome99', 'safari15.4', 'ios15.4']
