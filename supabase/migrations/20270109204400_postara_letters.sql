-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.postara_claim_send(p_account_id uuid, p_id uuid default null) returns public.postara_scheduled_sends
language plpgsql security definer set search_path = '' as $$
declare v public.postara_scheduled_sends;
begin
  update public.postara_scheduled_sends set status = 'uncertain', updated_at = now(),
    last_error = 'The connection ended while the mail server took it. It may have arrived.'
  where account_id = p_account_id and status = 'sending' and handed_at < now() - interval '3 minutes';
  if found then perform app.postara_settle_sends(p_account_id); end if;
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

create or replace function app.postara_settle_sends(p_account_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    select s.id, s.attempt_count, m.id as message_id from public.postara_scheduled_sends s
    join public.postara_accounts a on a.id = s.account_id
    join public.postara_messages m on m.account_id = a.id and m.mail_key = md5(format('<%s@%s>', s.id, split_part(a.address, '@', 2)))::uuid
    where s.account_id = p_account_id and s.status = 'uncertain'
  loop
    perform public.postara_end_send(v.id, v.attempt_count, 'sent');
    update public.postara_scheduled_sends set message_id = v.message_id where id = v.id;
  end loop;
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
  v_new := array(select id from public.postara_messages where id = any (v_new) and not is_sent);
  if v_new <> '{}' then perform app.postara_arrived(v_folder.account_id, v_new); end if;
  return v_new;
end $$;

select app.offer('public.postara_store(uuid,jsonb,jsonb,boolean)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
