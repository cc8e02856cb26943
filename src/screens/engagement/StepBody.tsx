/*
 * Picks the control that fits the type of a survey step and reports what the user enters through
 * onAnswer. The controls don't store the answer: they draw the one passed in, so a press shows
 * only after the owner has handed the new answer back. Choices, scales and yes or no are all built
 * from Chip, while free text has a field of its own.
 */
import { useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { optionsOf, type SurveyOption, type SurveyStep } from '@/messaging/engagement/surveys';
import { Pressable } from '@/platform/pressable';
import { TextInput } from '@/platform/text';
import { textOf } from '@/tools/jsonRecord';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';

interface StepBodyProps {
  step: SurveyStep;
  title: string;
  /**
   * Its shape depends on the step: a number for a scale, a boolean for yes or no, a string for
   * free text, an array for several choices. It is undefined before the first answer, so the
   * controls must cope with that.
   */
  answer: unknown;
  disabled: boolean;
  /**
   * The option comes along only for a single choice, where it can decide which step follows.
   */
  onAnswer: (answer: unknown, option?: SurveyOption) => void;
}

/** The controls that answer one question. */
export function StepBody(props: StepBodyProps) {
  switch (props.step.type) {
    case 'single_choice':
    case 'multi_choice':
      return <Options {...props} />;
    case 'emoji_3':
      // The values start at 1 and the faces at index 0, so 3 shows FACES[2].
      return <Scale {...props} rows={[[1, 2, 3]]} labelOf={(value) => FACES[value - 1]!} isLarge />;
    case 'rating_5':
      return (
        <Scale {...props} rows={[[1, 2, 3, 4, 5]]}>
          <Rise />
        </Scale>
      );
    case 'nps_0_10':
      return (
        <Scale {...props} rows={RECOMMENDATION}>
          <RecommendationEnds />
        </Scale>
      );
    case 'boolean':
      return <YesOrNo {...props} />;
    case 'free_text':
      return <FreeText {...props} />;
  }
}

const FACES = ['🙁', '😐', '🙂'];
/**
 * Six chips stand above five. The chips of a row share its width equally, so those in the second
 * row come out slightly wider.
 */
const RECOMMENDATION = [
  [0, 1, 2, 3, 4, 5],
  [6, 7, 8, 9, 10],
];

/**
 * With several choices a press sends the whole new array; with a single choice it sends the value
 * and its option, and pressing the selected one again sends the same value.
 */
function Options({ step, title, answer, disabled, onAnswer }: StepBodyProps) {
  const isMultiple = step.type === 'multi_choice';
  // Anything but an array counts as nothing chosen, which covers the time before the first press.
  const chosen: readonly unknown[] = isMultiple && Array.isArray(answer) ? answer : [];
  return (
    <View role={isMultiple ? undefined : 'radiogroup'} aria-label={title} style={styles.list}>
      {optionsOf(step).map((option, index) => {
        // Without a value the id is used, and without both the position as text, so a bare second
        // option is answered as '1'. The ?? operator keeps values such as 0 or false, which ||
        // would skip.
        const value = option.value ?? option.id ?? String(index);
        const isSelected = isMultiple ? chosen.includes(value) : answer === value;
        // A new choice is added at the end, so the array follows the order of the presses: y, then
        // x, then y again leaves ['x'].
        const others = chosen.filter((one) => one !== value);
        return (
          <Chip
            key={index}
            role={isMultiple ? 'checkbox' : 'radio'}
            label={textOf(option.label) || textOf(value)}
            isSelected={isSelected}
            disabled={disabled}
            onPress={() => {
              if (isMultiple) onAnswer(isSelected ? others : [...chosen, value]);
              else onAnswer(value, option);
            }}
          />
        );
      })}
    </View>
  );
}

interface ScaleProps extends StepBodyProps {
  rows: readonly (readonly number[])[];
  labelOf?: (value: number) => string;
  isLarge?: boolean;
  /** Explains the scale, and stands below it. */
  children?: ReactNode;
}

/**
 * The rows affect only the layout: all of them stand in one radiogroup, so assistive technology
 * meets a single scale. The first value of a row is its key, so a row can't be empty and no two
 * may begin with the same value.
 */
function Scale({ title, answer, disabled, onAnswer, rows, labelOf = String, isLarge, children }: ScaleProps) {
  return (
    <View style={styles.scale}>
      <View role="radiogroup" aria-label={title} style={styles.scale}>
        {rows.map((values) => (
          <View key={values[0]} style={styles.row}>
            {values.map((value) => (
              <Chip
                key={value}
                isCompact
                isLarge={isLarge}
                label={labelOf(value)}
                isSelected={answer === value}
                disabled={disabled}
                onPress={() => onAnswer(value)}
              />
            ))}
          </View>
        ))}
      </View>
      {children}
    </View>
  );
}

/** Shows without words which end of a scale is the better one. */
function Rise() {
  const { line, inkDim, accent } = useRedesignTokens();
  return (
    <View aria-hidden style={styles.rise}>
      <View style={[styles.dot, { backgroundColor: inkDim }]} />
      <View style={[styles.riseLine, { backgroundColor: line }]} />
      <View style={[styles.dot, { backgroundColor: accent }]} />
    </View>
  );
}

/**
 * Both texts take half of the width, and the second is aligned to the right, so each stands under
 * its own end of the scale.
 */
function RecommendationEnds() {
  const { t } = useTranslation();
  return (
    <View style={styles.ends}>
      <CRText tone="tertiary" style={styles.end}>
        {t('survey.npsLow')}
      </CRText>
      <CRText tone="tertiary" style={[styles.end, styles.highEnd]}>
        {t('survey.npsHigh')}
      </CRText>
    </View>
  );
}

/**
 * The strict comparison matters, since false is a real answer here: undefined selects neither
 * chip, while false selects the one for no.
 */
function YesOrNo({ title, answer, disabled, onAnswer }: StepBodyProps) {
  const { t } = useTranslation();
  return (
    <View role="radiogroup" aria-label={title} style={styles.row}>
      {[true, false].map((value) => (
        <Chip
          key={String(value)}
          isCompact
          label={t(value ? 'common.yes' : 'common.no')}
          isSelected={answer === value}
          disabled={disabled}
          onPress={() => onAnswer(value)}
        />
      ))}
    </View>
  );
}

/**
 * Sends the full text on each change. A missing answer is shown as an empty string, which keeps
 * the field controlled from the first draw on.
 */
function FreeText({ step, title, answer, disabled, onAnswer }: StepBodyProps) {
  const { t } = useTranslation();
  const { ink, inkDim, sunken, accent, lineStrong } = useRedesignTokens();
  const [isFocused, setFocused] = useState(false);
  // Also names the field for a screen reader when the step has no title.
  const placeholder = textOf(step.placeholder) || t('survey.textPlaceholder');
  return (
    <TextInput
      multiline
      value={typeof answer === 'string' ? answer : ''}
      onChangeText={(text) => onAnswer(text)}
      editable={!disabled}
      placeholder={placeholder}
      placeholderTextColor={inkDim}
      aria-label={title || placeholder}
      selectionColor={accent}
      cursorColor={accent}
      textAlignVertical="top"
      maxFontSizeMultiplier={FONT_SCALE.control}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
      style={[
        styles.field,
        { color: ink, backgroundColor: sunken, borderColor: isFocused ? accent : lineStrong },
      ]}
    />
  );
}

interface ChipProps {
  label: string;
  isSelected: boolean;
  disabled: boolean;
  onPress: () => void;
  role?: 'radio' | 'checkbox';
  /** Shares its row with its neighbours; otherwise it has one to itself. */
  isCompact?: boolean;
  /**
   * Gives the label the size meant for faces, 26 instead of 15.
   */
  isLarge?: boolean;
}

/**
 * The selected state is told by aria-checked as well as by colour, so it doesn't depend on sight.
 * The role has to match the group around it: radio inside a radiogroup, checkbox where several may
 * be chosen.
 */
function Chip({ label, isSelected, disabled, onPress, role = 'radio', isCompact, isLarge }: ChipProps) {
  const { accent, accentWash, card, lineStrong } = useRedesignTokens();
  return (
    <Pressable
      role={role}
      aria-checked={isSelected}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.chip,
        isCompact ? styles.compact : styles.wide,
        {
          borderColor: isSelected ? accent : lineStrong,
          backgroundColor: isSelected ? accentWash : card,
          opacity: pressed ? 0.8 : 1,
        },
      ]}
    >
      <CRText
        strong={isCompact}
        tone={isSelected ? 'accent' : 'primary'}
        style={isLarge ? styles.face : styles.label}
      >
        {label}
      </CRText>
    </Pressable>
  );
}

/**
 * The text field grows with its content from a height of 96 up to 220 and scrolls inside itself
 * after that.
 */
const styles = StyleSheet.create({
  list: { gap: 8 },
  scale: { gap: 8 },
  row: { flexDirection: 'row', gap: 6 },
  chip: { justifyContent: 'center', borderWidth: 1.5, borderRadius: radius.md },
  wide: { minHeight: 48, paddingHorizontal: 16, paddingVertical: 10 },
  compact: { flex: 1, minHeight: 52, alignItems: 'center' },
  label: { fontSize: 15, lineHeight: 21 },
  face: { fontSize: 26, lineHeight: 34 },
  rise: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: 8 },
  riseLine: { flex: 1, height: 2, borderRadius: 1 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  ends: { flexDirection: 'row', justifyContent: 'space-between', gap: 24 },
  end: { flex: 1, fontSize: 12, lineHeight: 16 },
  highEnd: { textAlign: 'right' },
  field: {
    minHeight: 96,
    maxHeight: 220,
    paddingVertical: 12,
    paddingHorizontal: 16,
    borderRadius: radius.md,
    borderWidth: 1.5,
    fontSize: 16,
    lineHeight: 22,
    fontFamily: Fonts.body,
  },
});
