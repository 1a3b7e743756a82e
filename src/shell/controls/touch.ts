import { hook } from '../../engine/core/hook';
import { view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { controls } from '../../farm/controls';
import { settings } from '../settings';

export const touch = {
  /** whether the touch layout is on */
  on: false,
  /** whether the phone is held upright: only a request to turn it is shown then */
  isUpright: false,
};

const finePointer = window.matchMedia('(any-pointer: fine)');
/** True if the device has neither mouse nor pen, so that the game needs its touch controls. */
export const isTouchOnly = () => view.isPhoneOrTablet && !finePointer.matches;

const uprightPhone = window.matchMedia('(orientation: portrait) and (pointer: coarse)');

/** Updates `touch.isUpright` after the phone was turned or the layout has changed. */
export const updatePhoneOrientation = hook((): void => {
  touch.isUpright = touch.on && uprightPhone.matches;
  document.body.classList.toggle('upright', touch.isUpright);
});
uprightPhone.addEventListener('change', () => updatePhoneOrientation());

/** Switches between the touch layout and the one for mouse and keyboard. */
export function setTouchMode(isOn: boolean): void {
  touch.on = isOn;
  document.body.classList.toggle('touch', isOn);
  updatePhoneOrientation();
  if (isOn) return;
  setFields(controls.stick, { isActive: false, x: 0, y: 0 });
  controls.isRunLocked = false;
}

/** Applies the player's setting for the touch layout; "auto" chooses it by the device. */
export function applyTouch(): void {
  const isPhoneOrTablet = view.isPhoneOrTablet || location.hash === '#mobile';
  setTouchMode(
    settings.touch === 'auto' ? isPhoneOrTablet : settings.touch === 'on' || isTouchOnly(),
  );
}
