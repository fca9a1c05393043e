-- Whose a mailbox is at its provider, as a digest.
alter table public.postara_accounts add column holder uuid;
update public.postara_accounts a
set holder = md5(lower(concat_ws(' ', c.provider, c.settings #>> '{imap,host}', c.settings #>> '{imap,username}')))::uuid
from public.connected_accounts c where c.id = a.connection_id and c.provider = 'imap';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function postara_queue(uuid,text,jsonb,timestamp with time zone,uuid,boolean);

create or replace function public.postara_keep_account(p_connection_id uuid, p_display_name text default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v constant public.connected_accounts := (select c from public.connected_accounts c where id = p_connection_id);
  v_holder constant uuid := md5(lower(concat_ws(' ', v.provider, v.settings ->> 'subject', v.settings #>> '{imap,host}', v.settings #>> '{imap,username}')))::uuid;
  v_id uuid;
begin
  perform from auth.users where id = v.user_id for no key update;
  if exists (select from public.postara_accounts where user_id = v.user_id and lower(address) = lower(v.address)
    and connection_id is not null and closed_at is not null and holder is distinct from v_holder)
  then
    raise exception 'This mailbox was closed when somebody else set your password. Connect it as before, with the same server and name, or disconnect it first: then the mail that is kept here is removed.'
      using errcode = 'PT409';
  end if;
  update public.postara_accounts set connection_id = v.id, closed_at = null, error = null, provider = v.provider, holder = v_holder,
    display_name = coalesce(p_display_name, display_name)
  where user_id = v.user_id and lower(address) = lower(v.address) and connection_id is not null returning id into v_id;
  if v_id is null then
    insert into public.postara_accounts (user_id, connection_id, provider, holder, address, display_name)
    values (v.user_id, v.id, v.provider, v_holder, v.address, coalesce(p_display_name, nullif(v.name, ''))) returning id into v_id;
  end if;
  perform app.postara_look_at(v_id, now());
  return v_id;
end $$;

select app.offer('public.postara_keep_account(uuid,text)', 'service_role');

create or replace function public.postara_waiting_changes(p_account_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', c.message_id, 'what', c.what, 'wanted', c.wanted, 'changed_at', c.changed_at,
    'places', (select coalesce(jsonb_agg(jsonb_build_object('path', f.path, 'role', f.role, 'uid', p.uid, 'validity', f.validity)), '[]')
      from public.postara_places p join public.postara_folders f on f.id = p.folder_id where p.message_id = c.message_id)) order by c.changed_at), '[]')
  from (select * from public.postara_changes where account_id = p_account_id order by changed_at limit 1000) c
$$;

select app.offer('public.postara_waiting_changes(uuid)', 'service_role');

create or replace function app.postara_filter(p_account_id uuid, p_ids uuid[], p_is_arrival boolean) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_filters;
  v_action jsonb;
  v_met uuid[];
  v_count int := 0;
  v_label_id uuid;
begin
  for v in select * from public.postara_filters where account_id = p_account_id and is_active order by priority, created_at, id loop
    continue when v.conditions = '[]' or not app.knows_conditions(v.conditions);
    execute format('select array_agg(r.id) from public.postara_filter_mails r where r.id = any ($1) and %s',
      app.filter_sql('public.postara_filter_mails', jsonb_build_object('logic', case when v.match_all then 'and' else 'or' end, 'conditions', v.conditions)))
    into v_met using p_ids;
    update public.postara_filters set last_run_at = now(), match_count = match_count + coalesce(cardinality(v_met), 0) where id = v.id;
    continue when v_met is null;
    v_count := v_count + cardinality(v_met);
    for v_action in select * from jsonb_array_elements(v.actions) loop
      if v_action ->> 'type' in ('archive', 'trash', 'mark_read', 'star', 'junk') then
        perform app.postara_apply(p_account_id, v_met, v_action ->> 'type');
      elsif v_action ->> 'type' = 'label' and trim(v_action ->> 'value') <> '' then
        insert into public.postara_labels (account_id, name) values (p_account_id, left(trim(v_action ->> 'value'), 100)) on conflict do nothing;
        select id into v_label_id from public.postara_labels where account_id = p_account_id and lower(name) = lower(left(trim(v_action ->> 'value'), 100));
        insert into public.postara_thread_labels (account_id, thread_id, label_id)
        select distinct p_account_id, thread_id, v_label_id from public.postara_messages where id = any (v_met) on conflict do nothing;
      elsif v_action ->> 'type' = 'priority' and v_action ->> 'value' = any ('{urgent,important,normal,low}') then
        update public.postara_threads set priority = v_action ->> 'value'
        where id in (select thread_id from public.postara_messages where id = any (v_met));
      elsif v_action ->> 'type' = 'forward' and p_is_arrival then
        -- What was passed on to here is not passed on again: two mailboxes would write to each other for ever. Others don't
        -- mark what they pass on, but its subject grows each time.
        insert into public.postara_scheduled_sends (account_id, created_by, idempotency_key, payload)
        select p_account_id, a.user_id, format('forward %s %s', m.id, md5(v_action ->> 'value')), jsonb_build_object(
          'to', jsonb_build_array(jsonb_build_object('email', trim(v_action ->> 'value'), 'name', '')), 'subject', 'Fwd: ' || m.subject,
          'body_html', '', 'passes_on', m.id, 'automatic', 'auto-forwarded')
        from public.postara_messages m join public.postara_accounts a on a.id = m.account_id
        where m.id = any (v_met) and not m.is_forwarded and not m.is_private and m.subject !~* '^(\s*(fwd?|wg|tr|rv)\s*:){5}' and lower(trim(v_action ->> 'value')) not in (lower(a.address), lower(m.from_email))
        on conflict do nothing;
        perform app.postara_plan_letters(p_account_id);
      end if;
    end loop;
  end loop;
  return v_count;
end $$;

create or replace function public.postara_queue(
  p_account_id uuid, p_key text, p_letter jsonb, p_send_at timestamptz default now(), p_draft_id uuid default null, p_is_scheduled boolean default false,
  p_delay int default 0
) returns public.postara_scheduled_sends language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_scheduled_sends;
  v_is_own constant boolean := p_account_id = any (app.postara_mine('own'));
  v_file jsonb;
begin
  perform app.postara_require(p_account_id, 'send');
  if jsonb_array_length(app.list(p_letter -> 'to') || app.list(p_letter -> 'cc') || app.list(p_letter -> 'bcc')) not between 1 and 500 then
    raise exception 'A letter goes to one person at least, and to 500 at most.' using errcode = 'PT422';
  end if;
  -- Files are fetched by the server: only what the sender could open themselves. A path with steps leads out of their folder.
  for v_file in select * from jsonb_array_elements(app.list(p_letter -> 'attachments')) loop
    if (case when v_file ->> 'path' <> '' then v_file ->> 'path' !~* format('^%s/[\w-]+(\.[a-z0-9]{1,10})?$', auth.uid())
      else not exists (
        select from public.postara_messages where id = app.as_id(v_file ->> 'message_id') and account_id = p_account_id and (v_is_own or not is_private))
      end)
    then
      raise exception 'One of the files isn''t yours to send.' using errcode = '42501';
    end if;
  end loop;
  if not v_is_own and exists (
    select from public.postara_messages where id = app.as_id(p_letter ->> 'reply_to_message_id') and is_private) then
    raise exception 'This mail isn''t yours to answer.' using errcode = '42501';
  end if;
  -- What is written on takes the place of what waits or could not leave. Had it left meanwhile, it would go out twice.
  if p_draft_id is not null and not exists (select from public.postara_scheduled_sends where account_id = p_account_id and idempotency_key = p_key) then
    perform from public.postara_accounts where id = p_account_id for no key update;
    update public.postara_scheduled_sends set status = 'cancelled', cancelled_at = now(), updated_at = now()
    where account_id = p_account_id and draft_id = p_draft_id and status in ('queued', 'failed') and (created_by = auth.uid() or v_is_own);
    select * into v from public.postara_scheduled_sends
    where account_id = p_account_id and draft_id = p_draft_id and status in ('sending', 'sent', 'uncertain') and (created_by = auth.uid() or v_is_own) limit 1;
    if v.id is not null then return v; end if;
  end if;
  insert into public.postara_scheduled_sends (account_id, idempotency_key, payload, send_at, draft_id, is_scheduled)
  values (p_account_id, p_key, p_letter - '{automatic,passes_on,enrollment_id}'::text[], greatest(p_send_at, now() + make_interval(secs => least(p_delay, 3600))), p_draft_id, p_is_scheduled)
  on conflict (account_id, idempotency_key) do nothing returning * into v;
  if v.id is null then
    select * into v from public.postara_scheduled_sends where account_id = p_account_id and idempotency_key = p_key and (created_by = auth.uid() or v_is_own);
  else
    perform app.postara_plan_letters(p_account_id);
  end if;
  return v;
end $$;

select app.offer('public.postara_queue(uuid,text,jsonb,timestamp with time zone,uuid,boolean,integer)', 'authenticated');

create or replace function public.postara_send_again(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v constant public.postara_scheduled_sends := app.postara_send_of(p_id);
begin
  update public.postara_scheduled_sends set status = 'queued', send_at = now(), attempt_count = attempt_count / 10 * 10 + 10, last_error = null, handed_at = null, updated_at = now()
  where id = v.id and status in ('failed', 'uncertain');
  if not found then raise exception 'This letter doesn''t wait to be sent again.' using errcode = 'PT409'; end if;
  perform app.postara_plan_letters(v.account_id);
end $$;

select app.offer('public.postara_send_again(uuid)', 'authenticated');

create or replace function public.postara_end_send(p_id uuid, p_attempt int, p_event text, p_error text default null, p_mail jsonb default null)
returns public.postara_scheduled_sends language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_scheduled_sends;
  v_mail record;
  v_again constant boolean := p_event in ('later', 'held') and p_attempt % 10 < 8;
  v_status constant text := case when p_event in ('sent', 'uncertain') then p_event when v_again then 'queued' else 'failed' end;
begin
  update public.postara_scheduled_sends set status = v_status, last_error = left(p_error, 500), updated_at = now(),
    sent_at = case when v_status = 'sent' then now() end,
    send_at = case when v_again then now() + interval '1 minute' * power(3, p_attempt % 10 - 1) else send_at end
  where id = p_id and attempt_count = p_attempt and status in ('sending', 'uncertain') returning * into v;
  if v.id is null then return null; end if;
  if v_again then
    perform app.postara_plan_letters(v.account_id);
    return v;
  end if;
  if v_status = 'sent' then
    perform from public.postara_accounts where id = v.account_id for no key update;
    if p_mail is not null then
      select * into v_mail from app.postara_keep_mail(v.account_id,
        (select lower(address) from public.postara_accounts where id = v.account_id), 'sent', p_mail);
      perform app.postara_sum_up(array[v_mail.thread_id]);
      update public.postara_scheduled_sends set message_id = v_mail.id where id = v.id returning * into v;
      update public.postara_sequence_enrollments set thread_id = v_mail.thread_id where id = app.as_id(v.payload ->> 'enrollment_id');
    end if;
    delete from public.postara_drafts where id = v.draft_id and account_id = v.account_id and created_by = v.created_by;
  end if;
  if v_status = 'failed' then
    update public.postara_sequence_enrollments set status = 'bounced', next_run_at = null, stopped_reason = left(p_error, 500)
    where id = app.as_id(v.payload ->> 'enrollment_id') and status in ('pending', 'running');
  end if;
  insert into public.postara_send_log (account_id, send_id, status, error_message, metadata)
  values (v.account_id, v.id, v_status, left(p_error, 500), jsonb_build_object('subject', v.payload ->> 'subject', 'to', v.payload -> 'to'));
  perform app.postara_tell(v.account_id, case v_status when 'sent' then 'message.sent' else 'message.failed' end,
    jsonb_build_object('message_id', v.message_id, 'subject', v.payload ->> 'subject', 'to', v.payload -> 'to', 'error', p_error));
  return v;
end $$;

select app.offer('public.postara_end_send(uuid,integer,text,text,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
