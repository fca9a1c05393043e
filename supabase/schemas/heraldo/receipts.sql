-- Sends one mail that a program asks for: a receipt, a link for a new password. Asked twice with one id, it goes once.
create or replace function public.heraldo_send_message(p_workspace_id uuid, p_template text, p_to text, p_fields jsonb, p_external_id text default null)
returns public.heraldo_transactional_messages language plpgsql security definer set search_path = '' as $$
declare
  v_template public.heraldo_transactional_templates;
  v_message public.heraldo_transactional_messages;
begin
  select * into v_message from public.heraldo_transactional_messages where workspace_id = p_workspace_id and external_id = p_external_id;
  if found then return v_message; end if;
  select * into v_template from public.heraldo_transactional_templates where workspace_id = p_workspace_id and slug = p_template;
  if not found then raise exception 'There is no template “%”.', p_template using errcode = 'PT422'; end if;
  insert into public.heraldo_transactional_messages (id, workspace_id, template_id, template_slug, recipient_email, subject, external_id)
  values (gen_random_uuid(), p_workspace_id, v_template.id, v_template.slug, lower(trim(p_to)), v_template.subject, p_external_id)
  on conflict (workspace_id, external_id) do nothing returning * into v_message;
  if v_message.id is null then return public.heraldo_send_message(p_workspace_id, p_template, p_to, p_fields, p_external_id); end if;
  -- These go to customers who wait for them; only how often one address gets any is bounded. Each order has its own.
  perform public.count_letter(p_to, null, p_workspace_id, concat_ws(' ', 'message', p_workspace_id, p_external_id), 10000);
  insert into app.heraldo_message_fields (message_id, fields) values (v_message.id, p_fields);
  perform app.heraldo_write_message(v_message, v_template);
  return v_message;
end $$;
select app.offer('public.heraldo_send_message(uuid,text,text,jsonb,text)', 'service_role');

create or replace function app.heraldo_write_message(p_message public.heraldo_transactional_messages, p_template public.heraldo_transactional_templates) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_mailing uuid;
  v_missing text;
begin
  -- A receipt without its total is worse than none. What may be left open comes as an empty text.
  select name into v_missing
  from regexp_matches(p_template.subject || ' ' || p_template.html, '\{\{\s*([A-Za-z0-9_.-]+(?: +[A-Za-z0-9_.-]+)*)\s*\}\}', 'g') with ordinality m (part, place), lateral (select part[1]) n (name)
  where name <> 'suite_url' and not exists (select from app.heraldo_message_fields where message_id = p_message.id and fields ? name)
  order by place limit 1;
  if v_missing is not null then
    raise exception 'The template “%” asks for “%”, and the data of this message has none.', p_template.slug, v_missing using errcode = 'PT422';
  end if;
  -- Every message with the same text and sender belongs to one mailing.
  select md5(concat_ws(' ', p_template.id, p_template.subject, p_template.html, from_name, from_email, reply_to))::uuid into v_mailing
  from public.heraldo_sender(p_message.workspace_id);
  insert into public.mailings (id, workspace_id, app, is_automatic, is_followed, from_name, from_email, reply_to, subject, html)
  select v_mailing, p_message.workspace_id, 'heraldo-receipts', true, true, from_name, from_email, reply_to, p_template.subject, p_template.html
  from public.heraldo_sender(p_message.workspace_id)
  on conflict (id) do nothing;
  insert into public.mail_letters (id, mailing_id, email, fields)
  select p_message.id, v_mailing, p_message.recipient_email, fields from app.heraldo_message_fields where message_id = p_message.id
  on conflict (id) do update set status = 'waiting', due_at = now(), attempts = 0, error = null, mailing_id = excluded.mailing_id, fields = excluded.fields;
  perform public.wake_mail();
end $$;

-- Sends a message again that never arrived.
create or replace function public.heraldo_retry_message(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_message public.heraldo_transactional_messages;
  v_template public.heraldo_transactional_templates;
begin
  update public.heraldo_transactional_messages set status = 'queued', error_message = null
  where id = p_id and status in ('failed', 'uncertain') and workspace_id = any (app.my_workspaces('editor')) returning * into v_message;
  if not found then raise exception 'Only a message that failed can be sent again, by an editor.' using errcode = '42501'; end if;
  select * into v_template from public.heraldo_transactional_templates where id = v_message.template_id;
  if not found or not exists (select from app.heraldo_message_fields where message_id = p_id) then
    raise exception 'What this message was filled with is no longer kept. Have your program send it again.' using errcode = 'PT409';
  end if;
  perform app.heraldo_write_message(v_message, v_template);
end $$;
select app.offer('public.heraldo_retry_message(uuid)', 'authenticated');

-- What became of them. What they were filled with is kept until they have arrived.
create or replace function app.heraldo_messages_told(p_events jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_transactional_messages m set
    status = case when event in ('sent', 'failed', 'uncertain', 'bounced') then event when event = 'dropped' then 'failed' else status end,
    -- What held it up for a while is over.
    error_message = case when event <> 'sent' then coalesce(e ->> 'error', error_message) end,
    delivered_at = case when event = 'sent' then now() when event <> 'bounced' then delivered_at end,
    opened_at = coalesce(opened_at, case when event = 'opened' then now() end), clicked_at = coalesce(clicked_at, case when event = 'clicked' then now() end),
    bounced_at = coalesce(bounced_at, case when event = 'bounced' or event = 'failed' and e ? 'bounce' then now() end)
  from (select (e ->> 'id')::uuid as id, e ->> 'event' as event, e from jsonb_array_elements(p_events) e) told
  where m.id = told.id;
  delete from app.heraldo_message_fields f using public.heraldo_transactional_messages m where m.id = f.message_id and m.status = 'sent'
    and m.id in (select (e ->> 'id')::uuid from jsonb_array_elements(p_events) e);
end $$;

-- What became of the messages of each template, most first.
create or replace function public.heraldo_message_figures(p_workspace_id uuid)
returns table (template_id uuid, template_slug text, total int, delivered int, opened int, clicked int, bounced int, failed int, delivery_rate numeric, open_rate numeric, click_rate numeric)
language sql stable set search_path = '' as $$
  select (array_agg(template_id order by created_at desc))[1], template_slug, count(*)::int, count(delivered_at)::int, count(opened_at)::int, count(clicked_at)::int, count(bounced_at)::int,
    (count(*) filter (where status = 'failed'))::int, round(100.0 * count(delivered_at) / count(*), 1),
    round(100.0 * count(opened_at) / greatest(count(delivered_at), 1), 1), round(100.0 * count(clicked_at) / greatest(count(delivered_at), 1), 1)
  from public.heraldo_transactional_messages where workspace_id = p_workspace_id and template_slug is not null group by template_slug order by 3 desc, 2
$$;
select app.offer('public.heraldo_message_figures(uuid)', 'authenticated');
