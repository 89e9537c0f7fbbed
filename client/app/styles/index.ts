// The order matters: later files override earlier ones.
import './fonts.css'
import './tokens.css'
import './base.css'
import './forcedColors.css'
