// The hub and nothing else: scenarios pair their phone here before they open the page that they are about.
import '../../../../../src/pe/m/hub/hub-entry.ts'
