/*
 * Builds three decorative pictures from plain elements and Tailwind classes, with no props and no
 * state. Their motion hangs on group-hover classes, so an ancestor has to carry the group class;
 * without it the pictures stand still.
 */
import { CursorIcon, PlayIcon } from '@phosphor-icons/react';

/**
 * The widths are fractions of the parent, so the same lines fit the window in RecordArt and the
 * picture in EditArt.
 */
function TextLines() {
  return (
    <div className="space-y-2.5">
      <div className="h-2 w-2/5 rounded-full bg-control-active" />
      <div className="h-2 w-4/5 rounded-full bg-control" />
      <div className="h-2 w-3/5 rounded-full bg-control" />
    </div>
  );
}

/** A screen with the launch bar at its foot. */
export function RecordArt() {
  // Window and bar are both positioned absolutely, and the bar comes later, so it is painted over
  // the window's lower edge.
  return (
    <div className="relative h-full overflow-hidden bg-linear-to-br from-[#2a3bb8] via-[#5b4fd6] to-[#f08a6b]">
      <div className="absolute inset-x-14 top-9 bottom-0 rounded-t-panel bg-canvas/85 shadow-dialog">
        <div className="flex gap-1.5 p-3">
          {['a', 'b', 'c'].map((dot) => (
            <span key={dot} className="size-2 rounded-full bg-control-active" />
          ))}
        </div>
        <div className="px-5 pt-2">
          <TextLines />
        </div>
      </div>
      <div className="absolute inset-x-0 bottom-5 flex justify-center">
        <div className="flex items-center gap-3 rounded-full bg-raised px-4 py-2.5 shadow-popover transition-transform duration-300 group-hover:-translate-y-1">
          <span className="h-1.5 w-12 rounded-full bg-control-active" />
          <span className="h-1.5 w-6 rounded-full bg-control-active" />
          <span className="size-4 rounded-full bg-record ring-4 ring-record/25" />
        </div>
      </div>
    </div>
  );
}

/**
 * Two bars for each row, in row order: EditArt works out the row from the index, so entries must
 * be added in pairs. Within a pair the first ends before the second starts, as 12% + 24% = 36%
 * does before 52%.
 */
const tracks = [
  { colour: 'bg-track-clip', left: '0%', width: '58%' },
  { colour: 'bg-track-clip', left: '60%', width: '40%' },
  { colour: 'bg-track-zoom', left: '12%', width: '24%' },
  { colour: 'bg-track-zoom', left: '52%', width: '30%' },
  { colour: 'bg-track-caption', left: '4%', width: '34%' },
  { colour: 'bg-track-caption', left: '41%', width: '22%' },
];

/** A picture over its timeline. */
export function EditArt() {
  // Indexes 0 and 1 get a top of 0 pixels, 2 and 3 get 17, 4 and 5 get 34. On hover the picture
  // grows around a point near the cursor icon while the playhead slides from 46% to 58%, both in
  // 500 ms so that they move as one.
  return (
    <div className="flex h-full flex-col gap-4 bg-linear-to-b from-raised to-panel px-8 pt-6 pb-6">
      <div className="relative mx-auto aspect-video min-h-0 max-w-full flex-1 overflow-hidden rounded-control bg-linear-to-tr from-[#13324f] via-[#2b7a78] to-[#f3c98b]">
        <div className="absolute inset-x-5 top-4 bottom-0 origin-[70%_60%] rounded-t-control bg-canvas/90 p-4 transition-transform duration-500 ease-out-soft group-hover:scale-125">
          <TextLines />
          <CursorIcon
            size={18}
            weight="fill"
            className="absolute top-[52%] left-[68%] text-ink drop-shadow-md"
          />
        </div>
      </div>
      <div className="relative h-12">
        {tracks.map(({ colour, left, width }, index) => (
          <span
            key={`${colour} ${left}`}
            className={`absolute h-3 rounded-tag opacity-80 ${colour}`}
            style={{ left, width, top: Math.floor(index / 2) * 17 }}
          />
        ))}
        <span className="absolute -inset-y-1.5 left-[46%] w-0.5 rounded-full bg-ink transition-[left] duration-500 ease-out-soft group-hover:left-[58%]" />
      </div>
    </div>
  );
}

/**
 * Each string is also the React key of its tile, so no two may be equal. The class names are
 * written out whole because Tailwind finds them by scanning the source text.
 */
const videos = [
  'from-[#f08a6b] to-[#5b4fd6]',
  'from-[#2b7a78] to-[#13324f]',
  'from-[#5b4fd6] to-[#2a3bb8]',
  'from-[#f3c98b] to-[#c4566b]',
  'from-[#13324f] to-[#5b4fd6]',
  'from-[#2a3bb8] to-[#2b7a78]',
];

/** A browser full of videos. */
export function StudioArt() {
  // The hover classes sit on the tiles and not on the grid, so each tile grows around its own
  // centre.
  return (
    <div className="h-full overflow-hidden bg-linear-to-tr from-[#13324f] via-[#5b4fd6] to-[#8fb7ff] px-8 pt-7">
      <div className="h-full rounded-t-panel bg-canvas/85 p-3 shadow-dialog">
        <div className="mx-auto mb-3 h-2 w-1/2 rounded-full bg-control-active" />
        <div className="grid grid-cols-3 gap-2">
          {videos.map((colours) => (
            <span
              key={colours}
              className={`grid aspect-video place-items-center rounded-tag bg-linear-to-br transition-transform duration-300 group-hover:scale-105 ${colours}`}
            >
              <PlayIcon size={10} weight="fill" className="text-white/80" />
            </span>
          ))}
        </div>
      </div>
    </div>
  );
}
