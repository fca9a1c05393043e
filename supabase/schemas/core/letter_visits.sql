-- Writes down that a link of a letter was asked for. Whether a person pressed it shows a moment later, in `note_click`.
create or replace function public.note_visit(p_letter_id uuid, p_url text, p_is_look boolean) returns bigint
language sql security definer set search_path = '' as $$
  delete from app.letter_visits where at < now() - interval '1 hour';
  insert into app.letter_visits (letter_id, url, is_look) values (p_letter_id, md5(p_url), p_is_look) returning id
$$;
select app.offer('public.note_visit(uuid,text,boolean)', 'service_role');

-- Tells a letter's app of a click, unless a program was at it: one that looks first and loads then, or that opens several
-- links within a second.
create or replace function public.note_click(p_visit_id bigint, p_event jsonb) returns void
language sql security definer set search_path = '' as $$
  select public.note_letters(jsonb_build_array(p_event)) from app.letter_visits v
  where id = p_visit_id and not exists (
    select from app.letter_visits other where other.letter_id = v.letter_id and (
      other.is_look and other.at between v.at - interval '10 seconds' and v.at
      or other.url <> v.url and other.at between v.at - interval '1 second' and v.at + interval '1 second'))
$$;
select app.offer('public.note_click(bigint,jsonb)', 'service_role');
