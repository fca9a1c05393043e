-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.postara_open_to(p_user_id uuid, p_right text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(a.id), '{}') from public.postara_accounts a
  where a.closed_at is null and a.connection_id is not null and (
    a.user_id = p_user_id
    or p_right <> 'own' and exists (
      select from public.postara_delegates d
      join public.workspace_members own on own.user_id = a.user_id and own.role <> 'guest'
      join public.workspace_members theirs on theirs.workspace_id = own.workspace_id and theirs.user_id = d.delegate_user_id and theirs.role <> 'guest'
      where d.account_id = a.id and d.delegate_user_id = p_user_id and (p_right = 'read' or d.permissions -> p_right = 'true')))
$$;

create or replace function app.postara_mine(p_right text default 'read') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select app.postara_open_to(auth.uid(), p_right)
$$;

create or replace function app.postara_filter(p_account_id uuid, p_ids uuid[], p_is_arrival boolean) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_filters;
  v_asked jsonb;
  v_action jsonb;
  v_met uuid[];
  v_count int := 0;
  v_label_id uuid;
begin
  for v in select * from public.postara_filters where account_id = p_account_id and is_active order by priority, created_at, id loop
    v_asked := jsonb_build_object('logic', case when v.match_all then 'and' else 'or' end, 'conditions', v.conditions);
    -- One that leaves something open would throw away all mail, and one that can't be understood keeps none from coming.
    begin
      continue when app.filter_gap('public.postara_filter_mails', v_asked) is not null;
      execute format('select array_agg(r.id) from public.postara_filter_mails r where r.id = any ($1) and %s',
        app.filter_sql('public.postara_filter_mails', v_asked))
      into v_met using p_ids;
    exception when others then
      continue;
    end;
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

create or replace function public.postara_label(p_account_id uuid, p_label_id uuid, p_threads uuid[], p_op text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads constant uuid[] := app.postara_threads_for(p_account_id, 'organize', p_threads);
begin
  if p_op = 'apply' then
    insert into public.postara_thread_labels (account_id, thread_id, label_id) select p_account_id, t, p_label_id from unnest(v_threads) t on conflict do nothing;
  else
    delete from public.postara_thread_labels where account_id = p_account_id and label_id = p_label_id and thread_id = any (v_threads);
  end if;
  insert into public.postara_changes (message_id, what, account_id, wanted)
  select m.id, 'label ' || l.name, p_account_id, (p_op = 'apply')::text
  from public.postara_messages m join public.postara_labels l on l.id = p_label_id and l.account_id = p_account_id
  join public.postara_accounts a on a.id = p_account_id and a.provider = 'google'
  where m.thread_id = any (v_threads)
  on conflict (message_id, what) do update set wanted = excluded.wanted, tries = 0, changed_at = clock_timestamp();
  if found then perform app.postara_look_at(p_account_id, now()); end if;
end $$;

select app.offer('public.postara_label(uuid,uuid,uuid[],text)', 'authenticated');

create or replace function public.postara_send_again(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v constant public.postara_scheduled_sends := app.postara_send_of(p_id);
begin
  update public.postara_scheduled_sends set status = 'queued', created_by = auth.uid(), send_at = now(),
    attempt_count = attempt_count / 10 * 10 + 10, last_error = null, handed_at = null, updated_at = now()
  where id = v.id and status in ('failed', 'uncertain');
  if not found then raise exception 'This letter doesn''t wait to be sent again.' using errcode = 'PT409'; end if;
  perform app.postara_plan_letters(v.account_id);
end $$;

select app.offer('public.postara_send_again(uuid)', 'authenticated');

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
  thread_id := app.postara_thread_for(p_account_id, array(select jsonb_array_elements_text(v -> 'answers')) || (v ->> 'mail_id'));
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
set check_function_bodies = on;
-- End of the functions.

-- Which folder a label shows is the backend's to say: a colleague's label on somebody else's folder kept that mailbox from being read.
revoke insert, update on public.postara_labels from authenticated;
grant insert (id, account_id, name, color), update (name, color) on public.postara_labels to authenticated;
