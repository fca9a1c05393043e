-- What somebody sees who comes by a link: the desk's form and articles, their own ticket, or the question how it was.
create or replace function public.assistra_outside_page(p_link_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('kind', l.kind, 'company', w.name) || case l.kind
    when 'desk' then jsonb_build_object('articles', (
      select coalesce(jsonb_agg(jsonb_build_object('id', a.id, 'title', a.title, 'excerpt', a.excerpt, 'category', c.name, 'words', left(a.content, 300))
        order by c.position nulls last, a.title), '[]')
      from (select * from public.assistra_kb_articles
        where workspace_id = l.workspace_id and status = 'published' and visibility = 'public' order by view_count desc limit 500) a
      left join public.assistra_kb_categories c on c.id = a.category_id))
    when 'survey' then jsonb_build_object('subject', t.subject, 'rating', (select rating from public.assistra_csat_surveys where ticket_id = t.id))
    else jsonb_build_object('subject', t.subject, 'number', t.ticket_number, 'status', t.status, 'messages', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'body', body, 'name', sender_name, 'is_own', sender_type = 'customer', 'at', created_at)
        order by created_at, id), '[]')
      from app.assistra_public_messages(t.id)))
  end
  from public.assistra_outside_links l join public.workspaces w on w.id = l.workspace_id
  left join public.assistra_tickets t on t.id = l.ticket_id where l.id = p_link_id
$$;
select app.offer('public.assistra_outside_page(uuid)', 'service_role');

-- An article for a reader. Opening it again soon after counts once.
create or replace function public.assistra_read_article(p_link_id uuid, p_article_id uuid, p_reader text, p_is_helpful boolean) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_kb_articles;
  v_is_new boolean;
begin
  select a.* into v from public.assistra_kb_articles a join public.assistra_outside_links l on l.workspace_id = a.workspace_id
  where a.id = p_article_id and l.id = p_link_id and l.kind = 'desk' and a.status = 'published' and a.visibility = 'public';
  if v.id is null then return null; end if;
  delete from public.outside_tries where link_id = p_link_id and purpose like 'article %' and last_at < now() - interval '1 day';
  v_is_new := public.count_outside_try(p_link_id, format('article %s %s %s', p_article_id, p_is_helpful, p_reader), 1);
  if v_is_new then
    perform set_config('app.is_quiet', 'on', true);
    update public.assistra_kb_articles
    set view_count = view_count + (not p_is_helpful)::int, helpful_count = helpful_count + p_is_helpful::int where id = v.id;
    perform set_config('app.is_quiet', '', true);
  end if;
  return jsonb_build_object('id', v.id, 'title', v.title, 'document', v.document, 'content', v.content);
end $$;
select app.offer('public.assistra_read_article(uuid,uuid,text,boolean)', 'service_role');

-- Who changes an article changes its date. Its readers don't.
create or replace function app.assistra_touch_article() returns trigger language plpgsql set search_path = '' as $$
begin
  if not app.is_quiet() then new.updated_at := now(); end if;
  return new;
end $$;

-- A question from the form, or a customer's next word in their own ticket: which one that is, the link alone says.
create or replace function public.assistra_take_form(p_link_id uuid, p_form jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_outside_links;
  v_ticket public.assistra_tickets;
begin
  select * into v from public.assistra_outside_links where id = p_link_id and kind in ('desk', 'ticket');
  if v.kind = 'ticket' then
    select * into v_ticket from public.assistra_tickets where id = v.ticket_id for update;
    -- Where the reply got lost on the way, people press "Send" again.
    if (select sender_type = 'customer' and body = trim(p_form ->> 'text', E' \r\n\t') and created_at > now() - interval '1 hour'
        from public.assistra_messages where ticket_id = v_ticket.id order by created_at desc, id limit 1) then return; end if;
    perform app.assistra_receive(v_ticket, jsonb_build_object('text', p_form -> 'text'));
  elsif v.kind = 'desk' then
    if exists (
      select from public.assistra_tickets t join public.assistra_contacts c on c.id = t.contact_id
      where t.workspace_id = v.workspace_id and t.channel = 'form' and t.created_at > now() - interval '1 hour'
        and lower(c.email) = lower(trim(p_form ->> 'email'))
        and t.subject = left(trim(p_form ->> 'subject'), 500) and t.description = left(p_form ->> 'text', 20000)
    ) then return; end if;
    v_ticket := app.assistra_open_ticket(v.workspace_id, jsonb_build_object(
      'subject', p_form -> 'subject', 'description', p_form -> 'text', 'channel', 'form',
      'contact', jsonb_build_object('email', p_form -> 'email', 'name', p_form -> 'name')));
    perform app.assistra_receive(v_ticket, p_form - 'mail_id' - 'digest' - 'files' - 'earlier' - 'is_automatic');
  end if;
end $$;
select app.offer('public.assistra_take_form(uuid,jsonb)', 'service_role');

-- A rating alone leaves what was said with an earlier one.
create or replace function public.assistra_rate(p_link_id uuid, p_rating int, p_comment text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_ticket_id constant uuid := (select ticket_id from public.assistra_outside_links where id = p_link_id and kind = 'survey');
begin
  update public.assistra_csat_surveys set rating = p_rating, comment = case when p_comment is null then comment else nullif(trim(p_comment), '') end, submitted_at = now() where ticket_id = v_ticket_id;
  update public.assistra_tickets set satisfaction_rating = p_rating where id = v_ticket_id;
end $$;
select app.offer('public.assistra_rate(uuid,integer,text)', 'service_role');
