using System;
using System.Collections.Concurrent;
using System.Collections.Generic;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;
using System.Text.RegularExpressions;
using System.Threading;

// Names each chord that is completed anywhere on the desktop. It only looks: every key goes on to the program in front.
// Windows PowerShell compiles this text, given on its command line: so it is C# 5, needs no more than System.dll, and
// stays far below 32,767 characters.
public static class KestruneDancerHook
{
    const int TimeoutMs = 8000;
    const int MaxCommandLength = 160000;
    const int MaxCommands = 32;
    const int MaxOutputLines = 128;
    const uint CommandsWaiting = 0x8001;

    static readonly Regex SetCommand = new Regex(
        @"^SET\t([0-9]*[1-9][0-9]*)\t([A-Z]\+[1-9][0-9]{0,2}(,[A-Z]\+[1-9][0-9]{0,2})*)?\z");

    static readonly BlockingCollection<string> output = new BlockingCollection<string>(MaxOutputLines);
    static readonly ConcurrentQueue<string> commands = new ConcurrentQueue<string>();

    // All that follows belongs to the main thread.
    static readonly SortedSet<string> chords = new SortedSet<string>(StringComparer.Ordinal);
    static readonly SortedSet<int> prefixes = new SortedSet<int>();
    static string generation = "0";

    // Keys that are down: letters and digits of chords, so that their auto-repeat counts as nothing, and modifiers.
    static readonly SortedSet<int> held = new SortedSet<int>();
    static readonly SortedSet<int> modifiers = new SortedSet<int>();

    // The chord under way: its letter's key (0: none), its digits, and when and above which window it was started.
    static int prefix;
    static string digits;
    static long startedAt;
    static IntPtr startedIn;

    static readonly System.Diagnostics.Stopwatch clock = System.Diagnostics.Stopwatch.StartNew();
    static readonly KeyboardHook onKey = OnKey;
    static IntPtr hook;
    static bool isStopping;

    public static void Run()
    {
        Message message;
        // Makes the thread's message queue, so that no wake-up is lost.
        PeekMessage(out message, IntPtr.Zero, 0, 0, 0);
        uint thread = GetCurrentThreadId();
        Thread writer = new Thread(WriteOutput) { IsBackground = true };
        writer.Start();
        new Thread(() => ReadCommands(thread)) { IsBackground = true }.Start();
        output.Add("READY");

        while (!isStopping && GetMessage(out message, IntPtr.Zero, 0, 0) > 0)
        {
            if (message.Id == CommandsWaiting) ApplyCommands();
        }
        Unhook();
        output.CompleteAdding();
        writer.Join(500);
    }

    // Takes one key event and answers the chord that it completes, else null. Touches nothing of Windows.
    static string FollowKey(int key, bool isDown, bool isInjected, long now, IntPtr window)
    {
        if (isInjected)
        {
            // A program that writes Vietnamese turns the auto-repeat of a held letter into keys of its own.
            if (digits != "") prefix = 0;
            return null;
        }
        if (key >= 16 && key <= 18 || key == 91 || key == 92 || key >= 160 && key <= 165)
        {
            if (isDown) modifiers.Add(key);
            else modifiers.Remove(key);
            prefix = 0;
            return null;
        }

        int digit = key >= 48 && key <= 57 ? key - 48 : key >= 96 && key <= 105 ? key - 96 : -1;
        bool isRepeat = false;
        if (!isDown) held.Remove(key);
        else if (digit >= 0 || prefixes.Contains(key)) isRepeat = !held.Add(key);

        if (modifiers.Count > 0 || now - startedAt > TimeoutMs || window != startedIn) prefix = 0;
        if (modifiers.Count > 0 || isRepeat) return null;

        if (!isDown)
        {
            if (key != prefix) return null;
            prefix = 0;
            string chord = (char)key + "+" + digits;
            return chords.Contains(chord) ? chord : null;
        }
        if (prefix == 0)
        {
            if (!prefixes.Contains(key)) return null;
            prefix = key;
            digits = "";
            startedAt = now;
            startedIn = window;
        }
        else if (digit >= 0 && digits.Length < 3 && digits + digit != "0") digits += digit;
        else prefix = 0;
        return null;
    }

    static IntPtr OnKey(int code, IntPtr message, IntPtr key)
    {
        long type = message.ToInt64();
        bool isDown = type == 0x100 || type == 0x104;
        if (code >= 0 && (isDown || type == 0x101 || type == 0x105))
        {
            try
            {
                // Whoever locks the PC by Win+L lets go of the key where no hook is told.
                modifiers.RemoveWhere(modifier => !IsDown(modifier));
                bool isInjected = (Marshal.ReadInt32(key, 8) & 0x10) != 0;
                string chord = FollowKey(
                    Marshal.ReadInt32(key), isDown, isInjected, clock.ElapsedMilliseconds, GetForegroundWindow());
                if (chord != null) output.TryAdd("CHORD\t" + generation + "\t" + chord);
            }
            catch (Exception)
            {
                prefix = 0;
                output.TryAdd("ERROR\tHOOK_CALLBACK");
            }
        }
        return CallNextHookEx(IntPtr.Zero, code, message, key);
    }

    static void ApplyCommands()
    {
        string command;
        while (!isStopping && commands.TryDequeue(out command))
        {
            if (command == "STOP") isStopping = true;
            else if (TakeChords(command)) output.TryAdd(Watch());
            else output.TryAdd("ERROR\tBAD_CONFIG");
        }
    }

    // Replaces the chords and starts afresh; a malformed command changes nothing.
    static bool TakeChords(string command)
    {
        Match match = SetCommand.Match(command);
        if (!match.Success) return false;
        generation = match.Groups[1].Value;
        chords.Clear();
        prefixes.Clear();
        held.Clear();
        modifiers.Clear();
        prefix = 0;
        foreach (string chord in match.Groups[2].Value.Split(new[] { ',' }, StringSplitOptions.RemoveEmptyEntries))
        {
            chords.Add(chord);
            prefixes.Add(chord[0]);
        }
        return true;
    }

    // Hooks the keyboard while there are chords, and answers what to tell.
    static string Watch()
    {
        Unhook();
        if (chords.Count > 0)
        {
            // Keys that are down already. Of the modifiers only the left and right ones are told later on.
            for (int key = 0; key < 256; key++)
            {
                if (IsDown(key) && (key < 16 || key > 18)) FollowKey(key, true, false, 0, IntPtr.Zero);
            }
            prefix = 0;
            hook = SetWindowsHookEx(13, onKey, GetModuleHandle(null), 0);
            if (hook == IntPtr.Zero)
            {
                int error = Marshal.GetLastWin32Error();
                chords.Clear();
                return "ERROR\tHOOK_INSTALL_" + error;
            }
        }
        return "ACK\t" + generation;
    }

    static void Unhook()
    {
        if (hook != IntPtr.Zero) UnhookWindowsHookEx(hook);
        hook = IntPtr.Zero;
    }

    static void ReadCommands(uint thread)
    {
        try
        {
            StreamReader input = new StreamReader(Console.OpenStandardInput(), Encoding.ASCII);
            StringBuilder line = new StringBuilder();
            while (line.Length <= MaxCommandLength && commands.Count <= MaxCommands)
            {
                int next = input.Read();
                if (next < 0) break;
                if (next != '\n')
                {
                    line.Append((char)next);
                    continue;
                }
                string command = line.ToString();
                if (command == "STOP") break;
                line.Clear();
                commands.Enqueue(command);
                PostThreadMessage(thread, CommandsWaiting, IntPtr.Zero, IntPtr.Zero);
            }
        }
        catch (IOException) { }
        commands.Enqueue("STOP");
        PostThreadMessage(thread, CommandsWaiting, IntPtr.Zero, IntPtr.Zero);
    }

    static void WriteOutput()
    {
        try
        {
            StreamWriter lines = new StreamWriter(Console.OpenStandardOutput(), Encoding.ASCII) { NewLine = "\n" };
            foreach (string line in output.GetConsumingEnumerable())
            {
                lines.WriteLine(line);
                lines.Flush();
            }
        }
        catch (IOException) { }
    }

    static bool IsDown(int key)
    {
        return GetAsyncKeyState(key) < 0;
    }

    delegate IntPtr KeyboardHook(int code, IntPtr message, IntPtr key);

    [StructLayout(LayoutKind.Sequential)]
    public struct Message
    {
        public IntPtr Window;
        public uint Id;
        public IntPtr WParam;
        public IntPtr LParam;
        public uint Time;
        public int X;
        public int Y;
    }

    [DllImport("user32.dll", SetLastError = true)]
    static extern IntPtr SetWindowsHookEx(int type, KeyboardHook callback, IntPtr module, uint thread);
    [DllImport("user32.dll")]
    static extern bool UnhookWindowsHookEx(IntPtr hook);
    [DllImport("user32.dll")]
    static extern IntPtr CallNextHookEx(IntPtr hook, int code, IntPtr message, IntPtr key);
    [DllImport("user32.dll")]
    static extern int GetMessage(out Message message, IntPtr window, uint first, uint last);
    [DllImport("user32.dll")]
    static extern bool PeekMessage(out Message message, IntPtr window, uint first, uint last, uint remove);
    [DllImport("user32.dll")]
    static extern bool PostThreadMessage(uint thread, uint message, IntPtr wParam, IntPtr lParam);
    [DllImport("user32.dll")]
    static extern IntPtr GetForegroundWindow();
    [DllImport("user32.dll")]
    static extern short GetAsyncKeyState(int key);
    [DllImport("kernel32.dll")]
    static extern uint GetCurrentThreadId();
    [DllImport("kernel32.dll")]
    static extern IntPtr GetModuleHandle(string name);
}
