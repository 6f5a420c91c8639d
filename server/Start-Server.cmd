@echo off
chcp 65001 >nul
pushd "%~dp0"

set "RUNTIME=%~dp0runtime\node.exe"
if exist "%RUNTIME%" goto start
set "RUNTIME=node"
where node >nul 2>nul
if errorlevel 1 goto missing
node -e "process.exit(parseInt(process.versions.node, 10) >= 24 ? 0 : 1)"
if errorlevel 1 goto old

:start
"%RUNTIME%" --disable-warning=ExperimentalWarning launcher.js
set "RESULT=%ERRORLEVEL%"
if "%RESULT%"=="0" goto end
echo May chu da dung vi loi. Xem thong bao o tren.
pause
goto end

:missing
echo Khong tim thay Node.js. Hay giai nen toan bo goi may chu, hoac cai Node.js 24 tro len.
set "RESULT=1"
pause
goto end

:old
echo Node.js tren may nay qua cu. May chu can Node.js 24 tro len.
set "RESULT=1"
pause

:end
popd
exit /b %RESULT%
