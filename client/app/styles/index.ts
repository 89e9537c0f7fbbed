// The later ones build on those before.
import './fonts.css'
import './tokens.css'
import './base.css'
import './forcedColors.css'
