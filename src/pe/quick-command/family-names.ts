/**
 * Family names that a sentence can hold, the commonest first. Left out are those that also end everyday words, such
 * as 时 and 练.
 */
const OF_ONE_CHARACTER = `
王李张刘陈杨黄赵吴周徐孙马朱胡郭何林高罗郑梁谢宋唐许韩邓冯曹彭曾肖萧田董潘袁蔡蒋余于杜叶程魏苏吕丁任
卢姚沈钟姜崔谭陆范汪廖石金韦贾夏付傅方邹熊白孟秦邱丘侯江尹薛闫阎雷龙黎史陶贺毛段郝顾龚邵覃武钱戴严莫
孔汤章俞柳万洪施牛温康尚倪葛申左鲁翟翁詹向佘欧殷聂樊兰梅柯卓简古包耿焦裴祝纪舒屈项童涂谷苗岳季骆甘尤
祁应管解游阮蓝窦栾仇邬符焉路娄伍齐庞辛鲍盛宁关邢滕芦鄢景甄蒲穆冉霍颜凌费靳桂褚喻臧闵隋柴桑卜麦蔺瞿晏
宫佟巩柏沙屠宗郁郎苟荆楼巫常文安易乔庄毕单曲成华房饶牟艾司吉缪戚岑卫米花卞荣寇丛仲虞敖池查麻冼蒙`

const OF_TWO_CHARACTERS = '欧阳 上官 司马 司徒 诸葛 夏侯 皇甫 尉迟 慕容 令狐'

export const FAMILY_NAMES: readonly string[] = [
  ...OF_ONE_CHARACTER.replace(/\s/g, ''),
  ...OF_TWO_CHARACTERS.split(' '),
]
