"""Puts a rendered picture into the app, with its thumbnail:

    python3 finish.py NAME PICTURE.png                      a whole picture
    python3 finish.py NAME DETAIL.png --at=x0,y0,x1,y1      a detail rendered with --close, for the finished picture

NAME is a bookcase or a season. Needs python3-pil."""
import pathlib
import sys

from PIL import Image, ImageFilter, JpegImagePlugin
from skins import SKINS

PUBLIC = pathlib.Path(__file__).resolve().parents[2] / 'client' / 'public' / 'img'
SEASONS = {'winter': 'winter', 'spring': 'lente', 'summer': 'zomer', 'autumn': 'herfst'}
BLEND = 12  # px over which a detail fades into the picture


def lay_in(picture, detail, at):
    """Inserts a detail into a picture. Its edges are soft, except at the edges of the picture."""
    left, top = round(at[0] / 100 * picture.width), round(at[1] / 100 * picture.height)
    mask = Image.new('L', picture.size)
    inner = [left + BLEND if left else 0, top + BLEND if top else 0, left + detail.width, top + detail.height]
    for i, end in ((2, picture.width), (3, picture.height)):
        inner[i] = end if inner[i] >= end - 1 else inner[i] - BLEND
    mask.paste(255, tuple(inner))
    whole = picture.copy()
    whole.paste(detail, (left, top))
    return Image.composite(whole, picture, mask.filter(ImageFilter.GaussianBlur(BLEND / 3)))


def main(name, source, *options):
    out = PUBLIC / f'{SEASONS[name]}.jpg' if name in SEASONS else PUBLIC / 'kast' / f'{name}-2.jpg'
    picture, saving = Image.open(source).convert('RGB'), {'quality': 86}
    for option in options:
        finished = Image.open(out)
        # Save with the same compression tables, so that the unchanged parts don't lose quality.
        saving = {'qtables': finished.quantization, 'subsampling': JpegImagePlugin.get_sampling(finished)}
        picture = lay_in(finished.convert('RGB'), picture, [float(n) for n in option.removeprefix('--at=').split(',')])
    picture.save(out, progressive=True, optimize=True, **saving)
    if name in SKINS:
        thumb = picture.resize((400, round(400 * picture.height / picture.width)), Image.Resampling.LANCZOS)
        thumb.save(out.parent / 'thumb' / out.name, quality=78, progressive=True, optimize=True)


if __name__ == '__main__':
    main(*sys.argv[1:])
