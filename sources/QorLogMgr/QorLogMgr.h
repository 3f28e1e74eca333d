#pragma once

// The interface of the logging library: messages of any number of threads go, oldest first, to one file per day and to
// the standard output. The files lie in the folder that LUMEDRA_LOG_FOLDER names, or else in the one that was current
// when the library was loaded. Only the user can read them.
//
// Any thread may call any of these at any time. No call reports an error: every int result is 0. The functions that say
// nothing here are kept for programs that link against them; they do nothing and answer 0 or null.
extern "C" {

// Queues one message and returns; waits only while the calling thread has more messages queued than the limit.
// logClass chooses the record's mark: 1 '!', 2 '?', 4 '*', 8 '@', any other '#'. source may be null; it is not copied
// and must stay valid until the record is written.
int log_message(const char* text, int originator, int logClass, const char* source, int line);

// Sets how many messages of one thread may wait to be written (1024 at first; negative: any number).
int log_initialize_process(int limit);

// Returns when all that was queued before the call has been written, or after two seconds. The library does the same
// by itself at the end of the program.
int log_terminate_application();

// Gives the calling thread a new queue, or ends its queue. Neither is needed: the first message makes the queue and the
// end of the thread ends it.
int log_initialize_thread();
int log_terminate_thread();

// The thread that writes: 0 and -1 until there is one.
unsigned log_get_tid();
void* log_get_handle();

const char* log_get_originator_name(int originator); // always the empty text

int log_add_destination(const char*, const char*);
int log_add_kvp(const char*, const char*);
int log_get_destination_classes_thread(int);
int log_get_destination_count();
int log_get_destination_originator(int, int);
int log_get_destination_originator_thread(int, int);
const char* log_get_destination_property(int, int);
int log_get_destination_property_int(int, int);
int log_get_originator_max_desc();
int log_get_thread_status(unsigned);
const char* log_get_value(const char*);
int log_register_originator(const char*);
int log_set_destination_classes_thread(int, int);
int log_set_destination_originator(int, int, int);
int log_set_destination_originator_thread(int, int, int);
int log_set_destination_property(int, int, const char*);
int log_set_destination_property_int(int, int, int);
}
