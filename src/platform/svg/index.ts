export { default as Svg, Circle, Path, SvgXml } from 'react-native-svg';
