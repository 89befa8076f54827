#include "values/enum.h"

namespace {

constexpr const char* stdIconNames[] = {
    "left",          "right",          "up",        "down",        "add",     "delete",
    "moveup",        "movedown",       "duplicate", "report",      "list",    "eye",
    "plus",          "minus",          "mul",       "div",         "close",   "maximize",
    "unmaximize",    "minimize",       "help",      "collapse",    "load",    "save",
    "saveas",        "deletefile",     "directory", "directoryup", "cancel",  "ok",
    "default",       "enable",         "pencil",    "selector",    "eraser",  "arrow",
    "clipboardcopy", "clipboardpaste", "process",   "play",        "pause",   "zoomin",
    "zoomout",       "zoomdefault",    "bullet1",   "bullet2",     "bullet3", "checkboxoff",
    "checkboxon",    "checkboxgrayed", "www",       "mail",        "phone"};
constexpr const char* stdBitmapNames[] = {"yes", "no", "notice", "question", "exclamation"};
constexpr const char* stdCursorNames[] = {"arrow", "wait",    "cross",   "ibeam",     "link",
                                          "no",    "pen",     "eraser",  "selection", "move",
                                          "size",  "arrowud", "arrowlr", "hollow"};
constexpr const char* stdFontNames[] = {"normal", "bold",   "italic", "small",
                                        "large1", "large2", "large3", "large4"};
constexpr const char* stdColorNames[] = {"text", "shape", "highlight", "light",
                                         "dark", "red",   "green",     "blue"};
constexpr const char* styleMetricNames[] = {"deflayoutspace",
                                            "scrollerlayoutspace",
                                            "xspaceintwcontent",
                                            "yspaceintwcontent",
                                            "xborderintwcontent",
                                            "yborderintwcontent",
                                            "defaultlistboxitemheight",
                                            "listboxitemcheckboxsize",
                                            "defaulttreeitemheight",
                                            "treeitemcheckboxsize",
                                            "alphaenabled",
                                            "alphadisabled",
                                            "tabsetleftsize",
                                            "tabsetrightsize",
                                            "tabsetoverlapsize",
                                            "menubarleftsize",
                                            "menubarrightsize",
                                            "menubaroverlapsize",
                                            "checkboxiconsize",
                                            "maxstdiconsizex",
                                            "maxstdiconsizey",
                                            "maxstdbitmapsizex",
                                            "maxstdbitmapsizey",
                                            "hsplittersize",
                                            "vsplittersize",
                                            "windowbordersizex",
                                            "windowbordersizey"};
constexpr const char* horizontalObjectLayoutNames[] = {"Left", "Center", "Right"};
constexpr const char* verticalObjectLayoutNames[] = {"Top", "Center", "Bottom"};
constexpr const char* controlTypeNames[] = {
    "empty",       "nobackground",  "window",   "panel",    "control",     "static",
    "button",      "captionbutton", "checkbox", "tracker",  "rotator",     "knob",
    "hscrollbar",  "vscrollbar",    "edit",     "switcher", "progressbar", "listbox",
    "treecontrol", "tabset",        "menu",     "menubar"};
constexpr const char* captionTypeNames[] = {"none", "small", "normal", "large"};
constexpr const char* modalValueNames[] = {"none", "ok", "cancel", "yes", "no"};
constexpr const char* checkBoxStateNames[] = {"off", "on", "grayed"};
constexpr const char* colorOpNames[] = {"None",
                                        "Alphablend",
                                        "Modulate",
                                        "Copy",
                                        "Overlay",
                                        "Color",
                                        "Invert",
                                        "Add",
                                        "Subtract",
                                        "Lighten",
                                        "Darken",
                                        "Difference",
                                        "IncContrast",
                                        "DecContrast",
                                        "LightenByContrast",
                                        "DarkenByContrast",
                                        "AddAndOverflow"};
constexpr const char* bitmapFillNames[] = {"Stretch", "HPattern", "VPattern", "Pattern"};
constexpr const char* alignmentNames[] = {"center,center", "left,center", "right,center", "yyy",
                                          "center,top",    "left,top",    "right,top",    "xxx",
                                          "center,bottom", "left,bottom", "right,bottom"};
// clang-format off
constexpr const char* languageNames[] = {
    "Default", "C", "Abkhazian", "Afan", "Afar", "Afrikaans", "Albanian", "Amharic", "Arabic",
    "Armenian", "Assamese", "Aymara", "Azerbaijani", "Bashkir", "Basque", "Bengali", "Bhutani",
    "Bihari", "Bislama", "Breton", "Bulgarian", "Burmese", "Byelorussian", "Cambodian", "Catalan",
    "Chinese", "Corsican", "Croatian", "Czech", "Danish", "Dutch", "English", "Esperanto", "Estonian",
    "Faroese", "Fiji", "Finnish", "French", "Frisian", "Gaelic", "Galician", "Georgian", "German",
    "Greek", "Greenlandic", "Guarani", "Gujarati", "Hausa", "Hebrew", "Hindi", "Hungarian", "Icelandic",
    "Indonesian", "Interlingua", "Interlingue", "Inuktitut", "Inupiak", "Irish", "Italian", "Japanese",
    "Javanese", "Kannada", "Kashmiri", "Kazakh", "Kinyarwanda", "Kirghiz", "Korean", "Kurdish",
    "Kurundi", "Laothian", "Latin", "Latvian", "Lingala", "Lithuanian", "Macedonian", "Malagasy",
    "Malay", "Malayalam", "Maltese", "Maori", "Marathi", "Moldavian", "Mongolian", "Nauru", "Nepali",
    "Norwegian", "Occitan", "Oriya", "Pashto", "Persian", "Polish", "Portuguese", "Punjabi", "Quechua",
    "RhaetoRomance", "Romanian", "Russian", "Samoan", "Sangho", "Sanskrit", "Serbian", "SerboCroatian",
    "Sesotho", "Setswana", "Shona", "Sindhi", "Singhalese", "Siswati", "Slovak", "Slovenian", "Somali",
    "Spanish", "Sundanese", "Swahili", "Swedish", "Tagalog", "Tajik", "Tamil", "Tatar", "Telugu",
    "Thai", "Tibetan", "Tigrinya", "Tonga", "Tsonga", "Turkish", "Turkmen", "Twi", "Uigur", "Ukrainian",
    "Urdu", "Uzbek", "Vietnamese", "Volapuk", "Welsh", "Wolof", "Xhosa", "Yiddish", "Yoruba", "Zhuang",
    "Zulu", "Nynorsk"};
constexpr const char* countryNames[] = {
    "Default", "Afghanistan", "Albania", "Algeria", "AmericanSamoa", "Andorra", "Angola", "Anguilla",
    "Antarctica", "AntiguaAndBarbuda", "Argentina", "Armenia", "Aruba", "Australia", "Austria",
    "Azerbaijan", "Bahamas", "Bahrain", "Bangladesh", "Barbados", "Belarus", "Belgium", "Belize",
    "Benin", "Bermuda", "Bhutan", "Bolivia", "BosniaAndHerzegowina", "Botswana", "BouvetIsland",
    "Brazil", "BritishIndianOceanTerritory", "BruneiDarussalam", "Bulgaria", "BurkinaFaso", "Burundi",
    "Cambodia", "Cameroon", "Canada", "CapeVerde", "CaymanIslands", "CentralAfricanRepublic", "Chad",
    "Chile", "China", "ChristmasIsland", "CocosIslands", "Colombia", "Comoros",
    "DemocraticRepublicOfCongo", "PeoplesRepublicOfCongo", "CookIslands", "CostaRica", "IvoryCoast",
    "Croatia", "Cuba", "Cyprus", "CzechRepublic", "Denmark", "Djibouti", "Dominica",
    "DominicanRepublic", "EastTimor", "Ecuador", "Egypt", "ElSalvador", "EquatorialGuinea", "Eritrea",
    "Estonia", "Ethiopia", "FalklandIslands", "FaroeIslands", "Fiji", "Finland", "France",
    "MetropolitanFrance", "FrenchGuiana", "FrenchPolynesia", "FrenchSouthernTerritories", "Gabon",
    "Gambia", "Georgia", "Germany", "Ghana", "Gibraltar", "Greece", "Greenland", "Grenada",
    "Guadeloupe", "Guam", "Guatemala", "Guinea", "GuineaBissau", "Guyana", "Haiti",
    "HeardAndMcDonaldIslands", "Honduras", "HongKong", "Hungary", "Iceland", "India", "Indonesia",
    "Iran", "Iraq", "Ireland", "Israel", "Italy", "Jamaica", "Japan", "Jordan", "Kazakhstan", "Kenya",
    "Kiribati", "DemocraticRepublicOfKorea", "RepublicOfKorea", "Kuwait", "Kyrgyzstan", "Lao", "Latvia",
    "Lebanon", "Lesotho", "Liberia", "LibyanArabJamahiriya", "Liechtenstein", "Lithuania", "Luxembourg",
    "Macau", "Macedonia", "Madagascar", "Malawi", "Malaysia", "Maldives", "Mali", "Malta",
    "MarshallIslands", "Martinique", "Mauritania", "Mauritius", "Mayotte", "Mexico", "Micronesia",
    "Moldova", "Monaco", "Mongolia", "Montserrat", "Morocco", "Mozambique", "Myanmar", "Namibia",
    "Nauru", "Nepal", "Netherlands", "NetherlandsAntilles", "NewCaledonia", "NewZealand", "Nicaragua",
    "Niger", "Nigeria", "Niue", "NorfolkIsland", "NorthernMarianaIslands", "Norway", "Oman", "Pakistan",
    "Palau", "PalestinianTerritory", "Panama", "PapuaNewGuinea", "Paraguay", "Peru", "Philippines",
    "Pitcairn", "Poland", "Portugal", "PuertoRico", "Qatar", "Reunion", "Romania", "RussianFederation",
    "Rwanda", "SaintKittsAndNevis", "StLucia", "StVincentAndTheGrenadines", "Samoa", "SanMarino",
    "SaoTomeAndPrincipe", "SaudiArabia", "Senegal", "Seychelles", "SierraLeone", "Singapore",
    "Slovakia", "Slovenia", "SolomonIslands", "Somalia", "SouthAfrica",
    "SouthGeorgiaAndTheSouthSandwichIslands", "Spain", "SriLanka", "StHelena", "StPierreAndMiquelon",
    "Sudan", "Suriname", "SvalbardAndJanMayenIslands", "Swaziland", "Sweden", "Switzerland",
    "SyrianArabRepublic", "Taiwan", "Tajikistan", "Tanzania", "Thailand", "Togo", "Tokelau", "Tonga",
    "TrinidadAndTobago", "Tunisia", "Turkey", "Turkmenistan", "TurksAndCaicosIslands", "Tuvalu",
    "Uganda", "Ukraine", "UnitedArabEmirates", "UnitedKingdom", "UnitedStates",
    "UnitedStatesMinorOutlyingIslands", "Uruguay", "Uzbekistan", "Vanuatu", "VaticanCityState",
    "Venezuela", "VietNam", "BritishVirginIslands", "USVirginIslands", "WallisAndFutunaIslands",
    "WesternSahara", "Yemen", "Yugoslavia", "Zambia", "Zimbabwe"};
// clang-format on
constexpr const char* threadPriorityNames[] = {"Idle", "Lowest",  "Low",     "Normal",
                                               "High", "Highest", "Critical"};

} // namespace

namespace TwVocabularies {

constinit const TwVocabulary StdIcon = MakeVocabulary<stdIconNames>();
constinit const TwVocabulary StdBitmap = MakeVocabulary<stdBitmapNames>();
constinit const TwVocabulary StdCursor = MakeVocabulary<stdCursorNames>();
constinit const TwVocabulary StdFont = MakeVocabulary<stdFontNames>();
constinit const TwVocabulary StdColor = MakeVocabulary<stdColorNames>();
constinit const TwVocabulary StyleMetric = MakeVocabulary<styleMetricNames>();
constinit const TwVocabulary HorizontalObjectLayout = MakeVocabulary<horizontalObjectLayoutNames>();
constinit const TwVocabulary VerticalObjectLayout = MakeVocabulary<verticalObjectLayoutNames>();
constinit const TwVocabulary ControlType = MakeVocabulary<controlTypeNames>();
constinit const TwVocabulary CaptionType = MakeVocabulary<captionTypeNames>();
constinit const TwVocabulary ModalValue = MakeVocabulary<modalValueNames>();
constinit const TwVocabulary CheckBoxState = MakeVocabulary<checkBoxStateNames>();
constinit const TwVocabulary ColorOp = MakeVocabulary<colorOpNames>(1, 0, "TwColorOp");
constinit const TwVocabulary BitmapFill = MakeVocabulary<bitmapFillNames>(0, 0, "TwBitmapFill");
constinit const TwVocabulary Alignment = MakeVocabulary<alignmentNames>(0, 0, "TwAlignment");
constinit const TwVocabulary Language = MakeVocabulary<languageNames>();
constinit const TwVocabulary Country = MakeVocabulary<countryNames>();
constinit const TwVocabulary ThreadPriority = MakeVocabulary<threadPriorityNames>();

} // namespace TwVocabularies
