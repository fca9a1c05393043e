-- Whether a text has letters of a writing that puts no spaces between words.
create or replace function app.postara_runs_on(p_text text) returns boolean language sql immutable set search_path = '' as $$
  select octet_length(p_text) > length(p_text) and p_text ~ '[ぁ-ヿ㐀-䶿一-鿿ก-๛]'
$$;

-- A text as its words are searched: addresses and links by their parts, and letter by letter where nothing parts the words.
create or replace function app.postara_plain(p_text text) returns text language sql immutable set search_path = '' as $$
  select case when app.postara_runs_on(t) then regexp_replace(t, '([ぁ-ヿ㐀-䶿一-鿿ก-๛])', ' \1 ', 'g') else t end
  from translate(app.search_form(p_text), '@._-/:+=&?#%\''’<>()', '                  ') t
$$;

create or replace function app.postara_words(p_subject text, p_people text, p_body text) returns tsvector
language sql immutable set search_path = '' as $$
  select setweight(to_tsvector('simple', app.postara_plain(left(p_subject, 1000))), 'A')
    || setweight(to_tsvector('simple', app.postara_plain(left(p_people, 4000))), 'B')
    || to_tsvector('simple', app.postara_plain(left(coalesce(p_body, ''), 50000)))
$$;

-- Whom and what a mail names beside its text: people and files.
create or replace function app.postara_names(m public.postara_messages) returns text language sql immutable set search_path = '' as $$
  select concat_ws(' ', m.from_name, array_to_string(m.people, ' '), (select string_agg(p ->> 'name', ' ') from jsonb_array_elements(m."to" || m.cc) p),
    (select string_agg(a ->> 'filename', ' ') from jsonb_array_elements(m.attachments) a))
$$;

-- The thread of a mail, by its own name and those that it answers. One that comes late may show that two threads are one.
create or replace function app.postara_thread_for(p_account_id uuid, p_names text[]) returns uuid language plpgsql set search_path = '' as $$
declare
  v_keys constant uuid[] := array(select distinct md5(n)::uuid from unnest(p_names) n);
  v_found constant uuid[] := array(
    select t.id from public.postara_threads t where t.id in (
      select thread_id from public.postara_thread_keys where account_id = p_account_id and key = any (v_keys))
    order by t.message_count desc, t.id);
  v_id uuid := v_found[1];
begin
  if v_id is null then
    insert into public.postara_threads (account_id) values (p_account_id) returning id into v_id;
  elsif cardinality(v_found) > 1 then
    update public.postara_messages set thread_id = v_id where thread_id = any (v_found[2:]);
    update public.postara_thread_keys set thread_id = v_id where thread_id = any (v_found[2:]);
    insert into public.postara_thread_labels (account_id, thread_id, label_id)
    select distinct account_id, v_id, label_id from public.postara_thread_labels where thread_id = any (v_found[2:]) on conflict do nothing;
    update public.postara_snoozes set thread_id = v_id where thread_id = any (v_found[2:]);
    update public.postara_drafts set reply_to_thread_id = v_id where reply_to_thread_id = any (v_found[2:]);
    update public.postara_sequence_enrollments set thread_id = v_id where thread_id = any (v_found[2:]);
    update public.postara_threads t set is_snoozed = o.is_snoozed, snooze_until = o.snooze_until, woke_at = o.woke_at,
      is_pinned = o.is_pinned, is_muted = o.is_muted, remind_at = o.remind_at, remind_days = o.remind_days, priority = o.priority
    from (select bool_or(is_snoozed) as is_snoozed, max(snooze_until) as snooze_until, max(woke_at) as woke_at, bool_or(is_pinned) as is_pinned,
        bool_or(is_muted) as is_muted, min(remind_at) as remind_at, min(remind_days) as remind_days, min(priority) as priority
      from public.postara_threads where id = any (v_found)) o
    where t.id = v_id;
    delete from public.postara_threads where id = any (v_found[2:]);
  end if;
  insert into public.postara_thread_keys (account_id, key, thread_id) select p_account_id, k, v_id from unnest(v_keys) k
  on conflict (account_id, key) do nothing;
  return v_id;
end $$;

-- Whether a thread shows a mail of its own: what a provider holds for spam, or somebody threw away, is no part of a thread that
-- goes on. Otherwise whoever names one of its mails would stand among them, past every filter.
create or replace function app.postara_shows(p_is_trashed boolean, p_is_junk boolean, p_box text) returns boolean language sql immutable set search_path = '' as $$
  select case when p_is_junk then true when p_is_trashed then p_box <> 'junk' else p_box not in ('trash', 'junk') end
$$;

-- What a thread's row says of its mails. One without any is gone.
create or replace function app.postara_sum_up(p_threads uuid[]) returns void language plpgsql security definer set search_path = '' as $$
begin
  with mails as (
    select *, coalesce(sent_at, created_at) as at from public.postara_messages where thread_id = any (p_threads)
  ), states as (
    select thread_id, not bool_or(box = 'inbox') as is_archived,
      bool_or(box = 'trash') and not bool_or(box in ('inbox', 'archive')) as is_trashed,
      bool_or(box = 'junk') and not bool_or(box in ('inbox', 'archive', 'trash')) as is_junk, bool_or(is_private) as is_private
    from mails group by thread_id
  ), m as (
    select mails.* from mails join states s using (thread_id) where app.postara_shows(s.is_trashed, s.is_junk, mails.box)
  ), summed as (
    select thread_id, count(*)::int as message_count, max(at) as last_message_at, max(seq) as last_seq,
      bool_and(is_read or is_sent) as is_read, bool_or(is_starred) as is_starred,
      lower(string_agg(distinct from_name, ' ')) as names, bool_or(is_sent) as has_sent, bool_or(is_sent and not is_automatic) as is_answered,
      bool_or(not is_sent) as has_received, bool_or(attachments <> '[]') as has_files,
      sum(size_bytes)::bigint as size_bytes,
      regexp_replace((array_agg(subject order by at, seq))[1], '^\s*((re|aw|sv|antw)\s*:\s*)+', '', 'i') as subject,
      (array_agg(snippet order by at desc, seq desc) filter (where snippet <> ''))[1] as snippet,
      (array_agg(from_name order by at desc, seq desc) filter (where not is_sent))[1] as sender_name,
      (array_agg(category order by at desc, seq desc) filter (where not is_sent))[1] as category,
      (array_agg(is_urgent order by at desc, seq desc) filter (where not is_sent))[1] as is_urgent
    from m group by thread_id
  ), met as (
    select thread_id, (array_agg(email order by is_sender desc, at desc, n))[1:50] as people from (
      select distinct on (m.thread_id, p.email) m.thread_id, p.email, p.n = 1 and not m.is_sent as is_sender, m.at, p.n
      from m cross join unnest(m.people) with ordinality p (email, n)
      order by m.thread_id, p.email, p.n = 1 and not m.is_sent desc, m.at desc
    ) p group by thread_id
  )
  update public.postara_threads t set
    message_count = s.message_count, last_message_at = s.last_message_at, last_seq = s.last_seq, is_read = s.is_read, is_starred = s.is_starred,
    is_archived = o.is_archived, is_trashed = o.is_trashed, is_junk = o.is_junk, has_sent = s.has_sent, has_received = s.has_received,
    has_files = s.has_files, size_bytes = s.size_bytes, is_private = o.is_private, subject = s.subject, snippet = s.snippet,
    sender_name = s.sender_name, category = s.category, participant_emails = coalesce(met.people, '{}'),
    people_text = concat_ws(' ', s.names, array_to_string(met.people, ' ')),
    ai_priority = case when s.is_urgent then 'urgent' when s.category is not null then 'low' when s.is_answered and s.has_received then 'important' else 'normal' end,
    listed_at = greatest(s.last_message_at, t.woke_at), updated_at = now()
  from summed s join states o using (thread_id) left join met using (thread_id) where t.id = s.thread_id;
  -- Whatever of a thread is for its owner alone makes all of it so: answers quote each other.
  update public.postara_messages m set is_private = true from public.postara_threads t
  where t.id = any (p_threads) and t.is_private and m.thread_id = t.id and not m.is_private;
  delete from public.postara_threads t where id = any (p_threads) and not exists (select from public.postara_messages where thread_id = t.id);
end $$;

-- Where mails lie, by their folders; what somebody did here and the provider doesn't know yet counts for more.
create or replace function app.postara_settle(p_ids uuid[]) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_messages m set gone_at = null,
    box = case when exists (select from public.postara_changes c where c.message_id = m.id and c.what = 'box') then m.box else p.box end
  from (
    select p.message_id, case when bool_or(f.role = 'inbox') then 'inbox' when bool_or(f.role = 'trash') then 'trash'
      when bool_or(f.role = 'junk') then 'junk' when bool_or(f.role = 'sent') then 'sent' else 'archive' end as box
    from public.postara_places p join public.postara_folders f on f.id = p.folder_id where p.message_id = any (p_ids) group by 1
  ) p
  where m.id = p.message_id and (m.box <> p.box or m.gone_at is not null);
  update public.postara_messages m set gone_at = clock_timestamp()
  where id = any (p_ids) and gone_at is null and not exists (select from public.postara_places where message_id = m.id);
end $$;

-- Mails whose folder is gone, or began its numbers anew, and that were found in none since. Until all folders are read, they may
-- lie in one of them. A letter that was sent from here may be filed nowhere.
create or replace function app.postara_miss(p_account_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.postara_folders where account_id = p_account_id and low_uid is distinct from 1) then return; end if;
  perform app.postara_settle(array(
    select id from public.postara_messages m where account_id = p_account_id and gone_at is null
      and not exists (select from public.postara_places where message_id = m.id)
      and not exists (select from public.postara_scheduled_sends where account_id = p_account_id and message_id = m.id)));
end $$;

-- Keeps one mail, unless it is here already: mails are known by the names that their senders gave them.
create or replace function app.postara_keep_mail(
  p_account_id uuid, p_own text, p_box text, v jsonb, out id uuid, out thread_id uuid, out is_new boolean
) language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare
  v_people text[];
  v_names text;
  v_is_sent constant boolean := lower(v ->> 'from_email') = p_own or p_box = 'sent';
  v_mail_id text := v ->> 'mail_id';
begin
  -- Everybody who got a mail knows its name. What somebody else sends under the same one is another mail: otherwise it would
  -- open in place of the first, below that one's sender. Providers write addresses of their own into what was sent from here.
  if p_box <> 'sent' and exists (
    select from public.postara_messages m
    where m.account_id = p_account_id and m.mail_key = md5(v_mail_id)::uuid and not m.is_sent and lower(m.from_email) <> lower(v ->> 'from_email'))
  then
    v_mail_id := format('%s (%s)', v_mail_id, lower(v ->> 'from_email'));
  end if;
  select m.id, m.thread_id, false into id, thread_id, is_new from public.postara_messages m
  where m.account_id = p_account_id and m.mail_key = md5(v_mail_id)::uuid;
  if found then return; end if;
  is_new := true;
  -- What is held for spam joins no thread, whatever mails it says to answer.
  thread_id := app.postara_thread_for(p_account_id, case when p_box = 'junk' then array[v_mail_id]
    else array(select jsonb_array_elements_text(v -> 'answers')) || (v ->> 'mail_id') end);
  select coalesce(array_agg(email order by n), '{}'), string_agg(concat_ws(' ', email, name), ' ') into v_people, v_names from (
    select email, min(n) as n, min(name) as name from (
      select lower(v ->> 'from_email') as email, 0 as n, v ->> 'from_name' as name
      union all
      select lower(e.p ->> 'email'), e.o, e.p ->> 'name'
      from jsonb_array_elements((v -> 'to') || (v -> 'cc') || (v -> 'bcc')) with ordinality e (p, o)
    ) a where email <> p_own and email like '%@%' group by email
  ) p;
  insert into public.postara_messages as m (account_id, thread_id, mail_id, answers, subject, from_email, from_name, "to", cc, bcc, reply_to, people,
    sent_at, snippet, body_text, attachments, size_bytes, is_read, is_starred, is_sent, is_automatic, is_urgent, is_forwarded, is_private,
    category, leave_link, box, words)
  values (p_account_id, thread_id, v_mail_id, array(select jsonb_array_elements_text(v -> 'answers')), v ->> 'subject',
    v ->> 'from_email', v ->> 'from_name', v -> 'to', v -> 'cc', v -> 'bcc', v -> 'reply_to', v_people[1:100],
    least((v ->> 'sent_at')::timestamptz, now()), v ->> 'snippet', v ->> 'body_text', v -> 'attachments', (v ->> 'size_bytes')::bigint,
    (v ->> 'is_read')::boolean, (v ->> 'is_starred')::boolean, v_is_sent, (v ->> 'is_automatic')::boolean, (v ->> 'is_urgent')::boolean,
    (v ->> 'is_forwarded')::boolean, (v ->> 'is_private')::boolean, v ->> 'category', v ->> 'leave_link', p_box,
    app.postara_words(v ->> 'subject', concat_ws(' ', v_names, (select string_agg(a ->> 'filename', ' ') from jsonb_array_elements(v -> 'attachments') a)),
      v ->> 'body_text'))
  returning m.id into id;
end $$;

-- Keeps mails that were read in a folder, and how far it is read, together. A mail that is here already only lies in one more
-- place. Of those that are new to the mailbox the ids come back: only they set anything off.
create or replace function public.postara_store(p_folder_id uuid, p_mails jsonb, p_place jsonb default '{}', p_is_new boolean default false)
returns uuid[] language plpgsql security definer set search_path = '' as $$
declare
  v_folder public.postara_folders;
  v_own text;
  v jsonb;
  v_kept record;
  v_ids uuid[] := '{}';
  v_threads uuid[];
  v_new uuid[] := '{}';
begin
  select * into v_folder from public.postara_folders where id = p_folder_id;
  -- One after the other: two of them could find that a mail is new.
  select lower(address) into v_own from public.postara_accounts where id = v_folder.account_id and connection_id is not null for no key update;
  if v_own is null then return '{}'; end if;
  for v in select * from jsonb_array_elements(p_mails) loop
    select * into v_kept from app.postara_keep_mail(v_folder.account_id, v_own, coalesce(v_folder.role, 'archive'), v);
    insert into public.postara_places (folder_id, uid, message_id) values (p_folder_id, (v ->> 'uid')::bigint, v_kept.id)
    on conflict (folder_id, uid) do update set message_id = excluded.message_id;
    v_ids := v_ids || v_kept.id;
    if p_is_new and v_kept.is_new and v_folder.role is distinct from 'junk' then v_new := v_new || v_kept.id; end if;
  end loop;
  if v_ids <> '{}' then
    perform app.postara_settle(v_ids);
    v_threads := array(select distinct thread_id from public.postara_messages where id = any (v_ids));
    insert into public.postara_thread_labels (account_id, thread_id, label_id)
    select l.account_id, t, l.id from public.postara_labels l cross join unnest(v_threads) t where l.folder_id = p_folder_id on conflict do nothing;
    perform app.postara_sum_up(v_threads);
    if v_folder.role = 'sent' then perform app.postara_settle_sends(v_folder.account_id); end if;
  end if;
  update public.postara_folders set
    low_uid = least((p_place ->> 'low')::bigint, low_uid), high_uid = greatest((p_place ->> 'high')::bigint, high_uid)
  where id = p_folder_id;
  if (p_place ->> 'low')::bigint = 1 and v_folder.low_uid is distinct from 1 then perform app.postara_miss(v_folder.account_id); end if;
  v_new := array(select id from public.postara_messages where id = any (v_new) and not is_sent);
  if v_new <> '{}' then perform app.postara_arrived(v_folder.account_id, v_new); end if;
  return v_new;
end $$;
select app.offer('public.postara_store(uuid,jsonb,jsonb,boolean)', 'service_role');

-- The folders as the provider has them. Those without a use of their own show as labels.
create or replace function public.postara_keep_folders(p_account_id uuid, p_folders jsonb) returns setof public.postara_folders
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  perform from public.postara_accounts where id = p_account_id for no key update;
  -- One that was renamed elsewhere keeps the numbers of its mails, and here its label with all that hangs on it.
  for v in
    select f.id, f.name as old_name, min(n ->> 'path') as path, min(n ->> 'name') as name
    from public.postara_folders f join jsonb_array_elements(p_folders) n on n ->> 'validity' = f.validity and (n ->> 'next')::bigint > f.high_uid
    where f.account_id = p_account_id and f.role is null and n ->> 'role' is null
      and not exists (select from jsonb_array_elements(p_folders) o where o ->> 'path' = f.path)
      and not exists (select from public.postara_folders o where o.account_id = p_account_id and (o.path = n ->> 'path' or o.id <> f.id and o.validity = f.validity))
    group by f.id having count(*) = 1 order by f.path
  loop
    update public.postara_folders set path = v.path, name = v.name where id = v.id;
    update public.postara_labels l set name = left(v.name, 100) where folder_id = v.id and lower(name) = lower(left(v.old_name, 100))
      and not exists (select from public.postara_labels where account_id = p_account_id and id <> l.id and lower(name) = lower(left(v.name, 100)));
  end loop;
  delete from public.postara_folders where account_id = p_account_id
    and path not in (select f ->> 'path' from jsonb_array_elements(p_folders) f);
  if found then perform app.postara_miss(p_account_id); end if;
  insert into public.postara_folders as f (account_id, path, name, role, validity)
  select p_account_id, n ->> 'path', n ->> 'name', n ->> 'role', n ->> 'validity' from jsonb_array_elements(p_folders) n
  on conflict (account_id, path) do update set name = excluded.name, role = excluded.role
  where (f.name, f.role) is distinct from (excluded.name, excluded.role);
  update public.postara_labels l set folder_id = f.id from public.postara_folders f
  where f.account_id = p_account_id and f.role is null and l.account_id = p_account_id and lower(l.name) = lower(left(f.name, 100)) and l.folder_id is null;
  insert into public.postara_labels (account_id, name, folder_id)
  select p_account_id, left(f.name, 100), f.id from public.postara_folders f
  where f.account_id = p_account_id and f.role is null and trim(f.name) <> ''
    and not exists (select from public.postara_labels where folder_id = f.id)
  on conflict do nothing;
  return query select * from public.postara_folders where account_id = p_account_id
    order by array_position('{inbox,sent}', role) nulls last, role is null, path;
end $$;
select app.offer('public.postara_keep_folders(uuid,jsonb)', 'service_role');

-- The numbers of a folder's mails have begun anew. Its mails are known by their names, and nothing is set off again.
create or replace function public.postara_begin_folder(p_folder_id uuid, p_validity text) returns void language sql security definer set search_path = '' as $$
  delete from public.postara_places where folder_id = p_folder_id;
  update public.postara_folders set validity = p_validity, low_uid = null, high_uid = null, mark_place = null where id = p_folder_id
$$;
select app.offer('public.postara_begin_folder(uuid,text)', 'service_role');

-- Marks as they are at the provider, by number: {"12": [is_read, is_starred]}.
create or replace function public.postara_keep_marks(p_folder_id uuid, p_marks jsonb, p_mark_place text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  perform from public.postara_accounts where id = (select account_id from public.postara_folders where id = p_folder_id) for no key update;
  with marks as (
    select p.message_id, (value ->> 0)::boolean as is_read, (value ->> 1)::boolean as is_starred
    from jsonb_each(p_marks) join public.postara_places p on p.folder_id = p_folder_id and p.uid = key::bigint
  ), kept as (
    select m.id, case when exists (select from public.postara_changes where message_id = m.id and what = 'read') then m.is_read else k.is_read end as is_read,
      case when exists (select from public.postara_changes where message_id = m.id and what = 'starred') then m.is_starred else k.is_starred end as is_starred
    from marks k join public.postara_messages m on m.id = k.message_id
  ), changed as (
    update public.postara_messages m set is_read = k.is_read, is_starred = k.is_starred from kept k
    where m.id = k.id and (m.is_read, m.is_starred) <> (k.is_read, k.is_starred) returning m.thread_id
  )
  select array_agg(distinct thread_id) into v_threads from changed;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
  if p_mark_place is not null then update public.postara_folders set mark_place = p_mark_place where id = p_folder_id; end if;
end $$;
select app.offer('public.postara_keep_marks(uuid,jsonb,text)', 'service_role');

-- The mails that are still in a folder, by number. The others were moved or deleted there.
create or replace function public.postara_keep_present(p_folder_id uuid, p_uids bigint[], p_until bigint) returns int
language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  perform from public.postara_accounts where id = (select account_id from public.postara_folders where id = p_folder_id) for no key update;
  with gone as (
    delete from public.postara_places p where folder_id = p_folder_id and uid <= p_until
      and not exists (select from unnest(p_uids) u where u = p.uid) returning message_id
  ) select array_agg(message_id) into v_ids from gone;
  if v_ids is null then return 0; end if;
  -- What left a folder in another program has left its label, too.
  delete from public.postara_thread_labels k using public.postara_labels l
  where l.folder_id = p_folder_id and k.label_id = l.id and k.thread_id in (select thread_id from public.postara_messages where id = any (v_ids))
    and not exists (select from public.postara_messages m join public.postara_places p on p.message_id = m.id
      where m.thread_id = k.thread_id and p.folder_id = p_folder_id);
  perform app.postara_settle(v_ids);
  perform app.postara_sum_up(array(select distinct thread_id from public.postara_messages where id = any (v_ids)));
  return cardinality(v_ids);
end $$;
select app.offer('public.postara_keep_present(uuid,bigint[],bigint)', 'service_role');

-- Ends a round through all folders: a mail that lay in none when it began has been deleted, and not only moved.
create or replace function public.postara_end_round(p_account_id uuid, p_there int, p_began timestamptz default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  with gone as (
    delete from public.postara_messages where account_id = p_account_id and gone_at < p_began returning thread_id
  ) select array_agg(distinct thread_id) into v_threads from gone;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
  update public.postara_accounts a set looked_at = now(), error = null, mails_there = coalesce(p_there, mails_there),
    mails_here = (select count(*) from public.postara_places p join public.postara_folders f on f.id = p.folder_id where f.account_id = a.id)
  where id = p_account_id and (mails_here < mails_there or mails_there <> p_there or error is not null or looked_at is null or looked_at < now() - interval '1 minute');
end $$;
select app.offer('public.postara_end_round(uuid,integer,timestamp with time zone)', 'service_role');

-- Of the newest mails, those whose text is still to be read, with where they lie.
create or replace function public.postara_unread_texts(p_account_id uuid, p_most int) returns table (id uuid, path text, uid bigint)
language sql stable security definer set search_path = '' as $$
  select distinct on (m.sent_at, m.id) m.id, f.path, p.uid from (
    select n.id, n.sent_at, n.body_text from public.postara_messages n where n.account_id = p_account_id order by n.sent_at desc, n.id limit 10000
  ) m join public.postara_places p on p.message_id = m.id join public.postara_folders f on f.id = p.folder_id
  where m.body_text is null order by m.sent_at desc, m.id limit p_most
$$;
select app.offer('public.postara_unread_texts(uuid,integer)', 'service_role');

-- Texts that were read later: [{"id", "text", "snippet", "is_private"}].
create or replace function public.postara_keep_texts(p_texts jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  with kept as (
    update public.postara_messages m set body_text = t.text, snippet = t.snippet, is_private = m.is_private or t.is_private,
      words = app.postara_words(m.subject, app.postara_names(m), t.text)
    from jsonb_to_recordset(p_texts) t (id uuid, text text, snippet text, is_private boolean)
    where m.id = t.id returning m.thread_id
  ) select array_agg(distinct thread_id) into v_threads from kept;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
end $$;
select app.offer('public.postara_keep_texts(jsonb)', 'service_role');

-- Where a mail lies, for whoever reads it there.
create or replace function public.postara_place_of(p_message_id uuid) returns table (path text, uid bigint, validity text)
language sql stable security definer set search_path = '' as $$
  select f.path, p.uid, f.validity from public.postara_places p join public.postara_folders f on f.id = p.folder_id
  where p.message_id = p_message_id order by f.role is null limit 1
$$;
select app.offer('public.postara_place_of(uuid)', 'service_role');
