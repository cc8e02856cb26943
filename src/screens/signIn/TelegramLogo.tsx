/*
 * Draws a white plane on a blue disc. Size and view box are both 22, so path units equal layout
 * points.
 */
import { Circle, Path, Svg } from '@/platform/svg';

/** The messenger's own mark, in its own colours. */
export function TelegramLogo() {
  return (
    <Svg width={22} height={22} viewBox="0 0 22 22">
      <Circle cx={11} cy={11} r={11} fill="#29B6F6" />
      <Path
        fill="#FFFFFF"
        d="M16.4 6.1 4.9 10.5c-.6.2-.6 1 0 1.2l2.7.9 1.1 3.3c.1.4.6.5.9.2l1.6-1.5 2.8 2.1c.4.3.9.1 1-.4l2-9.5c.1-.5-.2-.9-.6-.7Zm-1.7 2.3-5 4.5-.3 1.9-.8-2.5 5.8-4.1c.3-.2.5 0 .3.2Z"
      />
    </Svg>
  );
}
