-- Lets the webhooks of a table be told of events, in one line. Nobody reads their secrets.
-- "told" hears how each attempt went, for an app that keeps a log of them.
create or replace function app.open_webhooks(p_app text, p_table regclass, p_told regproc default null) returns void
language plpgsql set search_path = '' as $$
begin
  insert into app.webhook_tables (app, webhook_table, told) values (p_app, p_table::text, p_told::text);
  execute format('create trigger forget_webhook after delete on %s
    for each row execute function app.forget_webhook()', p_table);
  perform app.hide_columns(p_table, 'secret');
end $$;

-- What the webhooks are called that somebody made in a workspace and that go on sending when their maker has left. Those that
-- tell of their maker's own records don't: their app passes them on.
create or replace function app.webhooks_by(p_workspace_id uuid, p_user_id uuid) returns text[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v_table text;
  v_names text[] := '{}';
begin
  for v_table in select webhook_table from app.webhook_tables where not is_personal order by app loop
    execute format('select $3 || array(
      select coalesce(nullif(w ->> ''name'', ''''), nullif(w ->> ''description'', ''''), substring(w ->> ''url'' from ''//([^/]+)''))
      from (select to_jsonb(t) as w from %1$s t where created_by = $2 and url is not null and app.home_of(%1$L, %2$s) = $1) t order by 1)',
      v_table, app.place_sql(v_table)) into v_names using p_workspace_id, p_user_id, v_names;
  end loop;
  return v_names;
end $$;

create or replace function app.queue_delivery(p_app text, p_workspace_id uuid, p_webhook_id uuid, p_event text, p_data jsonb)
returns uuid language sql security definer set search_path = '' as $$
  select (app.queue_deliveries(p_app, p_workspace_id, p_webhook_id, p_event, array[p_data]))[1]
$$;

-- One message for each of these, written in one go: an event can be about thousands.
create or replace function app.queue_deliveries(p_app text, p_workspace_id uuid, p_webhook_id uuid, p_event text, p_data jsonb[])
returns uuid[] language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  delete from public.webhook_deliveries where webhook_id = p_webhook_id and created_at < now() - interval '30 days';
  with delivery as (
    insert into public.webhook_deliveries (app, workspace_id, webhook_id, event, payload)
    select p_app, p_workspace_id, p_webhook_id, p_event, data from unnest(p_data) data returning id
  ), work as (
    insert into public.due_work (kind, payload, occasion)
    select 'webhook-delivery', jsonb_build_object('delivery_id', id, 'lane', p_webhook_id, 'account', p_workspace_id), id::text from delivery
  )
  select array_agg(id) into v_ids from delivery;
  notify due_work;
  return v_ids;
end $$;

-- Tells every webhook of a workspace that asked for an event. A webhook with a narrower scope, such as one
-- tab, says so in p_where: {"database_id": "…"}.
create or replace function app.tell_webhooks(
  p_app text, p_workspace_id uuid, p_event text, p_data jsonb, p_where jsonb default '{}'
) returns void language sql security definer set search_path = '' as $$
  select app.tell_webhooks_of_each(p_app, p_workspace_id, p_event, array[p_data], p_where)
$$;

create or replace function app.tell_webhooks_of_each(
  p_app text, p_workspace_id uuid, p_event text, p_data jsonb[], p_where jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_table text;
  v_id uuid;
begin
  select webhook_table into strict v_table from app.webhook_tables where app = p_app;
  for v_id in execute format(
    'select id from %s w where to_jsonb(w) @> $1 and $2 = any (events)
      and coalesce(to_jsonb(w) ->> ''is_active'', to_jsonb(w) ->> ''enabled'')::boolean', v_table)
    using p_where || case when p_where = '{}' then jsonb_build_object('workspace_id', p_workspace_id) else '{}' end, p_event
  loop
    perform app.queue_deliveries(p_app, p_workspace_id, v_id, p_event, p_data);
  end loop;
end $$;

-- A delivery with where it goes and what it is signed with, as long as its webhook is there.
create or replace function public.open_delivery(p_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_delivery public.webhook_deliveries;
  v_webhook jsonb;
begin
  update public.webhook_deliveries set attempts = attempts + 1
  where id = p_id and status = 'pending' returning * into v_delivery;
  if v_delivery.id is null then return null; end if;
  execute format('select to_jsonb(w) from %s w where id = $1',
    (select webhook_table from app.webhook_tables where app = v_delivery.app))
    into v_webhook using v_delivery.webhook_id;
  return to_jsonb(v_delivery) || jsonb_build_object('webhook', v_webhook);
end $$;
select app.offer('public.open_delivery(uuid)', 'service_role');

-- Leaves a receiver alone that gave no answer, with all that waits for it: thousands of tries would take their places from the
-- webhooks of everybody else.
create or replace function public.rest_webhook(p_webhook_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.due_work set due_at = now() + interval '5 minutes'
  where kind = 'webhook-delivery' and lane = p_webhook_id::text and status = 'waiting' and due_at < now() + interval '5 minutes'
$$;
select app.offer('public.rest_webhook(uuid)', 'service_role');

-- Tells a delivery's app how an attempt went.
create or replace function public.note_attempt(p_delivery_id uuid, p_attempt jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_delivery public.webhook_deliveries;
  v_told text;
begin
  select * into v_delivery from public.webhook_deliveries where id = p_delivery_id;
  select told into v_told from app.webhook_tables where app = v_delivery.app;
  if v_told is not null then execute format('select %s($1, $2)', v_told) using v_delivery, p_attempt; end if;
end $$;
select app.offer('public.note_attempt(uuid,jsonb)', 'service_role');

-- Sends a sample. One that waits is sent by whoever asked for it, who wants to see how it goes.
create or replace function public.test_webhook(
  p_app text, p_workspace_id uuid, p_webhook_id uuid, p_event text default 'test', p_data jsonb default '{"message": "This is a test."}', p_waits boolean default false
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_is_there boolean;
  v_id uuid;
begin
  if p_workspace_id = any (app.my_workspaces('admin')) then
    execute format('select exists (select from %s w where id = $1 and workspace_id = $2)',
      (select webhook_table from app.webhook_tables where app = p_app))
      into v_is_there using p_webhook_id, p_workspace_id;
  end if;
  if v_is_there is not true then
    raise exception 'Only an admin can test this webhook.' using errcode = '42501';
  end if;
  if not p_waits then return app.queue_delivery(p_app, p_workspace_id, p_webhook_id, p_event, p_data); end if;
  insert into public.webhook_deliveries (app, workspace_id, webhook_id, event, payload)
  values (p_app, p_workspace_id, p_webhook_id, p_event, p_data) returning id into v_id;
  return v_id;
end $$;
select app.offer('public.test_webhook(text,uuid,uuid,text,jsonb,boolean)', 'authenticated');

-- Sends something again that could not be delivered.
create or replace function public.repeat_delivery(p_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_delivery public.webhook_deliveries;
begin
  select * into v_delivery from public.webhook_deliveries
  where id = p_id and status = 'failed' and workspace_id = any (app.my_workspaces('admin'));
  if v_delivery.id is null then
    raise exception 'Only a failed message can be sent again, by an admin.' using errcode = '42501';
  end if;
  return app.queue_delivery(v_delivery.app, v_delivery.workspace_id, v_delivery.webhook_id, v_delivery.event, v_delivery.payload);
end $$;
select app.offer('public.repeat_delivery(uuid)', 'authenticated');

-- Headers may hold a key to the service behind the address. Nobody can read them, so nobody has them sent elsewhere
-- either: with a new address they are entered again.
create or replace function app.keep_headers_at_home() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.headers = old.headers and new.headers <> '{}' and lower(substring(new.url from '^[^:]+://[^/?#]*')) <> lower(substring(old.url from '^[^:]+://[^/?#]*')) then
    raise exception 'Enter the headers again: they would be sent to another address.' using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.forget_webhook() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.webhook_deliveries where webhook_id = old.id;
  return null;
end $$;
