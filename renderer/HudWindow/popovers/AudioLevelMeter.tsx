/** Left to right; a bar stands up once the level has met its threshold. */
const levelMeterBars = [
  { threshold: 10, height: '30%', color: 'bg-sky-300' },
  { threshold: 25, height: '45%', color: 'bg-sky-300' },
  { threshold: 45, height: '60%', color: 'bg-blue-500' },
  { threshold: 65, height: '75%', color: 'bg-yellow-400' },
  { threshold: 85, height: '90%', color: 'bg-red-500' },
];

/** `level` goes from 0 to 100. */
export function AudioLevelMeter({ level }: { level: number }) {
  return (
    <span className="flex h-6 w-16 shrink-0 items-end gap-1.5" aria-hidden="true">
      {levelMeterBars.map(({ threshold, height, color }) => {
        const isReached = level >= threshold;
        return (
          <span
            key={threshold}
            className={`flex-1 rounded-full transition-[height] duration-100 ${isReached ? color : 'bg-faint opacity-40'}`}
            style={{ height: isReached ? height : '15%' }}
          />
        );
      })}
    </span>
  );
}
