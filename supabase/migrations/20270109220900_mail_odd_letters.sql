create index postara_pinned on public.postara_threads (account_id, listed_at desc, id) where is_pinned;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.postara_arrived(p_account_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_back uuid[];
begin
  select array_agg(m.id) into v_ids from public.postara_messages m join public.postara_blocklist b on b.account_id = p_account_id
    and lower(m.from_email) like case b.pattern_type when 'domain' then '%' else '' end || case b.pattern_type when 'domain' then '@' else '' end
      || replace(replace(b.pattern, '\', '\\'), '_', '\_')
  where m.id = any (p_ids);
  if v_ids is not null then perform app.postara_apply(p_account_id, v_ids, 'trash'); end if;
  v_ids := array(select id from unnest(p_ids) id where id <> all (coalesce(v_ids, '{}')));
  if v_ids = '{}' then return; end if;

  -- An answer brings back what was put off, and ends reminders and sequences.
  with cancelled as (
    update public.postara_snoozes s set status = 'cancelled' from public.postara_messages m
    where m.id = any (v_ids) and m.box = 'inbox' and s.thread_id = m.thread_id and s.status = 'pending' returning s.thread_id, s.message_ids
  ), woken as (
    update public.postara_threads t set is_snoozed = false, snooze_until = null from cancelled c where t.id = c.thread_id
  ) select array_agg(id) into v_back from cancelled, unnest(message_ids) id;
  if v_back is not null then perform app.postara_apply(p_account_id, v_back, 'unarchive'); end if;
  update public.postara_threads t set remind_at = null, remind_days = null from public.postara_messages m
  where m.id = any (v_ids) and not m.is_automatic and t.id = m.thread_id and t.remind_at is not null;
  -- Most answer the last letter, after which a sequence has nothing more to send.
  update public.postara_sequence_enrollments e set status = 'replied', next_run_at = null from public.postara_messages m
  where m.id = any (v_ids) and not m.is_automatic and e.account_id = p_account_id
    -- Some answer from another address of theirs, or have a colleague do so.
    and (e.status in ('pending', 'running') and e.contact_email = lower(m.from_email)
      or e.status in ('pending', 'running', 'completed') and e.thread_id = m.thread_id);
  -- Most servers take a letter first, and say later that nobody has that address.
  update public.postara_sequence_enrollments e set status = 'bounced', next_run_at = null, stopped_reason = left(m.snippet, 500) from public.postara_messages m
  where m.id = any (v_ids) and m.from_email ~* '^(mailer-daemon|postmaster)@' and m.body_text ~ '\m(5\.[145]\.\d|55[013]\M)'
    and e.account_id = p_account_id and e.status in ('pending', 'running', 'completed') and e.thread_id is not null
    and strpos(lower(m.body_text), e.contact_email) > 0;

  perform app.postara_filter(p_account_id, v_ids, true);
  perform app.postara_tell_of_absence(p_account_id, v_ids);
  perform app.postara_tell(p_account_id, 'thread.received', jsonb_build_object('thread_id', m.thread_id, 'message_id', m.id, 'from', m.from_email,
    'subject', m.subject, 'snippet', m.snippet, 'sent_at', m.sent_at))
  from public.postara_messages m where m.id = any (v_ids) and not m.is_private and m.box = 'inbox';
end $$;

create or replace function public.postara_claim_send(p_account_id uuid, p_id uuid default null) returns public.postara_scheduled_sends
language plpgsql security definer set search_path = '' as $$
declare v public.postara_scheduled_sends;
begin
  update public.postara_scheduled_sends set status = 'uncertain', updated_at = now(),
    last_error = 'The connection ended while the mail server took it. It may have arrived.'
  where account_id = p_account_id and status = 'sending' and handed_at < now() - interval '3 minutes';
  if found then perform app.postara_settle_sends(p_account_id); end if;
  -- Letters that somebody left behind, for the months to come, don't go on speaking in the owner's name.
  update public.postara_scheduled_sends set status = 'failed', updated_at = now(),
    last_error = 'Whoever wrote it no longer looks after this mailbox. Send it yourself, or let go of it.'
  where account_id = p_account_id and status = 'queued' and send_at <= now()
    and created_by is distinct from (select user_id from public.postara_accounts where id = p_account_id)
    and p_account_id <> all (app.postara_open_to(created_by, 'send'));
  -- Whoever has answered gets no follow-up that still waited for a mail server, unless somebody sends it again by hand.
  update public.postara_scheduled_sends set status = 'cancelled', cancelled_at = now(), updated_at = now()
  where account_id = p_account_id and status = 'queued' and attempt_count < 10 and payload ? 'enrollment_id' and exists (
    select from public.postara_sequence_enrollments where id = app.as_id(payload ->> 'enrollment_id') and status in ('replied', 'stopped'));
  update public.postara_scheduled_sends set status = 'sending', attempt_count = attempt_count + 1, handed_at = null, updated_at = now()
  where id = (
    select id from public.postara_scheduled_sends
    where account_id = p_account_id and (p_id is null or id = p_id) and (p_id is not null or send_at <= now())
      and (status = 'queued' or status = 'sending' and handed_at is null and updated_at < now() - interval '3 minutes')
    order by send_at, id limit 1 for update skip locked)
  returning * into v;
  return v;
end $$;

select app.offer('public.postara_claim_send(uuid,uuid)', 'service_role');

create or replace function public.postara_unfiled(p_account_id uuid) returns setof public.postara_scheduled_sends
language sql security definer set search_path = '' as $$
  update public.postara_scheduled_sends s set updated_at = now() from public.postara_messages m
  where s.account_id = p_account_id and s.status = 'sent' and s.sent_at between now() - interval '5 days' and now() - interval '5 minutes'
    and (s.updated_at < now() - interval '1 hour' or s.updated_at = s.sent_at) and m.id = s.message_id and m.gone_at is null
    and not exists (select from public.postara_places where message_id = m.id)
  returning s.*
$$;

select app.offer('public.postara_unfiled(uuid)', 'service_role');

create or replace function public.postara_list(
  p_account_id uuid, p_wish jsonb, p_before timestamptz default null, p_before_id uuid default null, p_limit int default 100
) returns setof public.postara_threads language plpgsql stable security definer set search_path = '' as $$
declare
  v_where text[] := array[format('account_id = %L', p_account_id), app.postara_folder_sql(p_wish ->> 'folder')];
  v_query constant tsquery := app.postara_query(coalesce(p_wish ->> 'words', ''));
begin
  perform app.postara_require(p_account_id, 'read');
  if p_account_id <> all (app.postara_mine('own')) then v_where := v_where || 'not is_private'::text; end if;
  if p_wish ->> 'category' is not null then v_where := v_where || format('coalesce(category, ''primary'') = %L', p_wish ->> 'category'); end if;
  if p_wish ->> 'label' is not null then v_where := v_where || format('labels <> ''{}'' and labels @> %L', array[p_wish ->> 'label']); end if;
  v_where := v_where || array(select app.postara_filter_sql(f) from jsonb_array_elements_text(app.list(p_wish -> 'filters')) f);
  v_where := v_where || array(select app.postara_operator_sql(lower(key), value) from jsonb_each_text(case when jsonb_typeof(p_wish -> 'operators') = 'object' then p_wish -> 'operators' else '{}' end) limit 20);
  if numnode(v_query) > 0 then
    v_where := v_where || format('id in (select thread_id from (select thread_id from public.postara_messages where account_id = %L and words @@ %L::tsquery
      order by sent_at desc limit 2000) m)', p_account_id, v_query);
  end if;
  -- Pinned ones stand above all others, however old they are.
  if p_before is null then
    return query execute format('select * from public.postara_threads t where is_pinned and %s order by listed_at desc, id desc limit 50', array_to_string(v_where, ' and '));
  else v_where := v_where || format('(listed_at, id) < (%L::timestamptz, %L::uuid)', p_before, p_before_id);
  end if;
  return query execute format('select * from public.postara_threads t where not is_pinned and %s order by listed_at desc, id desc limit %s',
    array_to_string(v_where, ' and '), greatest(1, least(p_limit, 500)));
end $$;

select app.offer('public.postara_list(uuid,jsonb,timestamp with time zone,uuid,integer)', 'authenticated');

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

create or replace function app.postara_miss(p_account_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.postara_folders where account_id = p_account_id and low_uid is distinct from 1) then return; end if;
  perform app.postara_settle(array(
    select id from public.postara_messages m where account_id = p_account_id and gone_at is null
      and not exists (select from public.postara_places where message_id = m.id)
      and not exists (select from public.postara_scheduled_sends where account_id = p_account_id and message_id = m.id)));
end $$;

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
set check_function_bodies = on;
-- End of the functions.
